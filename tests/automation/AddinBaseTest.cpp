// The add-in protocol over an object whose method gives results through its arguments, as the
// standards of 1C have them.

#include <gmock/gmock.h>

#include "automation/ActiveXControl1C.h"
#include "automation/Arguments.h"

using namespace talvex;

namespace {

// The order and types of the parameters must agree with the signatures in the table below.
struct IShift : IDispatch {
    virtual HRESULT OpenShift(BSTR device, LONG* shift, LONG* document, BSTR* text,
                              VARIANT_BOOL* done) = 0;
    virtual HRESULT SetTax(float rate, IDispatch* settings, VARIANT_BOOL* done) = 0;
};

// 201 is the identifier that a test passes to Invoke. In OpenShift's signature one In and three
// Outs make the four arguments that a host passes; the Result is not among them and comes back as
// the value of the call.
constexpr Member rows[] = {
    {201, DISPATCH_METHOD, 7, "OpenShift", "ОткрытьСмену",
     &signature<In<VT_BSTR>, Out<VT_I4>, Out<VT_I4>, Out<VT_BSTR>, Result<VT_BOOL>>},
    {202, DISPATCH_METHOD, 8, "SetTax", "УстановитьСтавку",
     &signature<In<VT_R4>, In<VT_DISPATCH>, Result<VT_BOOL>>},
};

constinit const ObjectClass shifts("Shift", {}, rows);

class Shift final : public TActiveXControl1C<IShift> {
  public:
    Shift() : TActiveXControl1C(shifts) {}

    HRESULT OpenShift(BSTR device, LONG* shift, LONG* document, BSTR* text,
                      VARIANT_BOOL* done) override {
        // Counts the calls that got through, which tells a refusal before the call from an error
        // after it.
        ++opened;
        *shift = 12, *document = 345;
        *text = String(String(device).utf8() + " открыта").release();
        *done = 1;
        return S_OK;
    }

    // Succeeds only if the rate arrives as exactly 7.5, which a float holds without rounding, and
    // a missing object arrives as null.
    HRESULT SetTax(float rate, IDispatch* settings, VARIANT_BOOL* done) override {
        *done = rate == 7.5F && !settings;
        return S_OK;
    }

    int opened = 0;

  protected:
    // Runs the work at once, in the caller's thread.
    void alone(FunctionRef<void()> work) override { work(); }
};

TEST(AddinBase, GivesBackWhatAMethodHandsOut) {
    const Ptr<ILanguageExtender> object(new Shift);
    LONG method = -1;
    // The table has "ОткрытьСмену", so the search has to ignore case in Cyrillic too.
    ASSERT_EQ(object->FindMethod(String("открытьсмену").get(), &method), S_OK);

    Arguments empty({Variant("1"), Variant(), Variant(), Variant()});
    Variant done;
    ASSERT_EQ(object->CallAsFunc(method, &done, empty.get()), S_OK);
    EXPECT_EQ(done.vt, VT_BOOL);
    // The method itself sets 1. The host must get VARIANT_TRUE, which is -1, so the value is
    // brought to the proper form on the way.
    EXPECT_EQ(done.boolVal, VARIANT_TRUE);
    EXPECT_EQ(empty.text(1), "12");
    EXPECT_EQ(empty.text(2), "345");
    EXPECT_EQ(empty.text(3), "1 открыта");

    // The places for results already hold a text, a fraction and a number, none of the type that
    // comes out there. They are overwritten without being checked as inputs, and CallAsProc drops
    // the method's result.
    Arguments filled({Variant("2"), Variant("закрыта"), Variant(0.0), Variant(LONG{0})});
    ASSERT_EQ(object->CallAsProc(method, filled.get()), S_OK);
    EXPECT_EQ(filled.text(1), "12");
    EXPECT_EQ(filled.text(2), "345");
    EXPECT_EQ(filled.text(3), "2 открыта");
}

// What was done must not look refused, or it is done twice.
TEST(AddinBase, RefusesAnOutputBeforeTheCall) {
    const Ptr<Shift> object(new Shift);
    LONG number = 0, wrong = 0;
    String text("закрыта");
    // The string leaves its owner here, because the call puts another one in its place. At the end
    // text takes over whatever place then points to.
    BSTR place = text.release();
    const auto reference = [](VARENUM type, void* value) {
        VARIANT out = {};
        out.vt = VT_BYREF | type, out.byref = value;
        return out;
    };
    const Variant device("1");
    const auto open = [&](const VARIANT& textPlace) {
        Variant document;  // takes any type
        // Invoke takes arguments last first: the place for the text comes at index 0 and the
        // device at index 3.
        VARIANT arguments[] = {textPlace, reference(VT_VARIANT, &document),
                               reference(VT_I4, &number), device};
        DISPPARAMS params = {arguments, nullptr, 4, 0};
        return object->Invoke(201, IID_NULL, 0, DISPATCH_METHOD, &params, nullptr, nullptr,
                              nullptr);
    };
    // First a reference to the wrong type, then a plain value that nothing can be written to. Both
    // must fail while the counter is still 0.
    EXPECT_EQ(open(reference(VT_I4, &wrong)), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(open(device), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(object->opened, 0);

    EXPECT_EQ(open(reference(VT_BSTR, &place)), S_OK);
    EXPECT_EQ(object->opened, 1);
    EXPECT_EQ(number, 12);
    *text.receive() = place;
    EXPECT_EQ(text.utf8(), "1 открыта");
}

TEST(AddinBase, TakesFractionsAndMissingObjects) {
    const Ptr<ILanguageExtender> object(new Shift);
    LONG method = -1;
    ASSERT_EQ(object->FindMethod(String("SetTax").get(), &method), S_OK);
    Variant done;
    // An empty variant passes for a null object, and the double is narrowed to float. The number 5
    // further down is no object and is refused.
    EXPECT_EQ(object->CallAsFunc(method, &done, Arguments({Variant(7.5), Variant()}).get()), S_OK);
    EXPECT_EQ(done.utf8(), "True");
    Arguments noObject({Variant(7.5), Variant(LONG{5})});
    EXPECT_EQ(object->CallAsFunc(method, &done, noObject.get()), DISP_E_TYPEMISMATCH);
}

TEST(AddinBase, NamesTypesInTheLog) {
    // A single flag is named before its type. 0x6008 has both, VT_ARRAY (0x2000) and VT_BYREF
    // (0x4000), over VT_BSTR (8), and then only the bare type is named. A type without a name is
    // shown in four hexadecimal digits: 36 is 0x0024.
    const std::pair<int, const char*> cases[] = {{VT_BYREF | VT_BSTR, "VT_BYREF+VT_BSTR"},
                                                 {VT_ARRAY | VT_UI1, "VT_ARRAY+VT_UI1"},
                                                 {0x6008, "VT_BSTR"},
                                                 {72, "VT_CLSID"},
                                                 {36, "Unknown type: 0x0024"}};
    for (const auto& [type, name] : cases) EXPECT_EQ(vtToStr(static_cast<VARTYPE>(type)), name);
}

}  // namespace
