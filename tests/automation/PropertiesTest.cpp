// Properties that take less than a host writes, or give back something else.

#include "automation/Host.h"

using namespace talvex;

namespace {

class Properties : public Host {};

TEST_F(Properties, TakeWhatMakesSense) {
    const struct {
        const char16_t* name;
        Variant written;
        HRESULT result;
        const char* readBack;
    } cases[] = {
        {u"ProtocolType", Variant(LONG{3}), DISP_E_EXCEPTION, "0"},
        {u"MaxAnswerReadCount", Variant(LONG{-5}), S_OK, "1"},
        {u"MaxCommandSendCount", Variant(LONG{0}), S_OK, "5"},
        {u"CommandRetryCount", Variant(LONG{7}), S_OK, "7"},
        {u"LogCommands", Variant(true), S_OK, "False"},
        {u"LogFileMaxSize", Variant(LONG{5}), S_OK, "0"},
        {u"TimeStr", Variant("14:07:09"), S_OK, "14:07:09"},
        {u"TimeStr", Variant("полдень"), DISP_E_EXCEPTION, "14:07:09"},
        {u"TimeStr", Variant("05.03.2024 12:00"), DISP_E_EXCEPTION, "14:07:09"},
        {u"ECRTime", Variant("09:30:00"), S_OK, "09:30:00"},
        {u"LongData", Variant("Чек №1"), S_OK, "Чек №1"},
        {u"LDName", Variant("Касса"), S_OK, "Касса"},
        {u"DriverVersion", Variant(""), DISP_E_MEMBERNOTFOUND, "5.26.1.23"},
        {u"FileVersionMS", Variant(LONG{0}), DISP_E_MEMBERNOTFOUND, "5"},
        {u"CommandCount", Variant(LONG{0}), DISP_E_MEMBERNOTFOUND, "204"},
        {u"ModelNames", Variant(""), DISP_E_MEMBERNOTFOUND, "Автоопределение\r\n"},
    };
    for (const auto& property : cases) {
        SCOPED_TRACE(toUtf8(property.name));
        EXCEPINFO exception = {};
        EXPECT_EQ(
            invoke(property.name, DISPATCH_PROPERTYPUT, {property.written}, nullptr, &exception),
            property.result);
        SysFreeString(exception.bstrSource);
        SysFreeString(exception.bstrDescription);
        Variant value;
        EXPECT_EQ(invoke(property.name, DISPATCH_PROPERTYGET, {}, &value), S_OK);
        EXPECT_EQ(value.utf8(), property.readBack);
    }
}

}  // namespace
