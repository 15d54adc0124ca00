#include <gtest/gtest.h>

#include "foundation/DrvCheck.h"

using namespace talvex;

namespace {

struct Register {
    HRESULT Get_ResultCodeDescription(BSTR* value) {
        ++asked;
        *value = String(std::string_view("Нет связи")).release();
        return S_OK;
    }
    int asked = 0;
};

TEST(DriverError, CarriesCodeAndText) {
    const EDriverError invalid = InvalidProperty("Timeout");
    EXPECT_EQ(invalid.ErrorCode(), -9);
    EXPECT_STREQ(invalid.what(), "Неверное значение свойства Timeout.");

    Register driver;
    DrvCheck(driver, 0);
    EXPECT_EQ(driver.asked, 0);
    try {
        DrvCheck(driver, -1);
        ADD_FAILURE() << "a failure went unnoticed";
    } catch (const EDriverError& error) {
        EXPECT_EQ(error.ErrorCode(), -1);
        EXPECT_STREQ(error.what(), "Нет связи");
    }
}

}  // namespace
