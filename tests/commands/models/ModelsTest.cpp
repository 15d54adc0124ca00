#include "commands/PrinterFixture.h"
#include "commands/models/Models.h"

using namespace talvex;

namespace {

class Models : public PrinterFixture {};

TEST_F(Models, ModelParametersAreThoseOfTheConnectedRegister) {
    printer.ModelParamNumber = 71;
    EXPECT_EQ(models::ReadModelParamValue(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.ModelParamValue.utf8(), "1");
    EXPECT_EQ(models::ReadModelParamDescription(printer), 0);
    EXPECT_EQ(printer.ModelParamDescription, "Поддержка фискального накопителя");
    printer.ModelParamNumber = 9999;
    EXPECT_EQ(models::ReadModelParamDescription(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства ModelParamNumber, 9999.");
    printer.ModelParamIndex = models::ModelParamCount(printer);
    EXPECT_EQ(models::ReadModelParam(printer), -9);
    printer.ModelParamIndex = 0;
    EXPECT_EQ(models::ReadModelParam(printer), 0);
    EXPECT_EQ(printer.ModelParamNumber, 1);
}

TEST_F(Models, NumberThatIsTooLongCountsAsNone) {
    printer.SerialNumber = "1234567";
    EXPECT_EQ(models::SerialNumberAsInteger(printer), 1'234'567);
    printer.SerialNumber = "12345678901234";
    EXPECT_EQ(models::SerialNumberAsInteger(printer), 0);
}

}  // namespace
