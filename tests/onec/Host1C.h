// A program that uses the driver as 1C:Enterprise does: it creates an object by its ProgID, speaks
// only the add-in protocol, and calls members by their Russian names with empty variants where an
// answer belongs.
#pragma once

#include <map>

#include "automation/Arguments.h"
#include "automation/Host.h"

// The host's "МассивЗначений". Elements that a test has not set are missing.
class ValuesArray final : public talvex::IDispatch {
  public:
    std::map<int, talvex::Variant> elements;
    bool refusesToStore = false;

    std::string text(int index) const {
        const auto found = elements.find(index);
        return found == elements.end() ? "" : found->second.utf8();
    }

    talvex::HRESULT QueryInterface(const talvex::IID&, void** object) override {
        *object = this;
        return talvex::S_OK;
    }
    talvex::ULONG AddRef() override { return 2; }  // lives as long as the test
    talvex::ULONG Release() override { return 1; }
    talvex::HRESULT GetTypeInfoCount(talvex::ULONG*) override { return talvex::E_NOTIMPL; }
    talvex::HRESULT GetTypeInfo(talvex::ULONG, talvex::LCID, talvex::ITypeInfo**) override {
        return talvex::E_NOTIMPL;
    }
    talvex::HRESULT GetIDsOfNames(const talvex::IID&, const char16_t* const* names, talvex::ULONG,
                                  talvex::LCID, talvex::DISPID* ids) override {
        const std::u16string_view name = names[0];
        ids[0] = name == u"Get" ? 1 : name == u"Set" ? 2 : talvex::DISPID_UNKNOWN;
        return ids[0] == talvex::DISPID_UNKNOWN ? talvex::DISP_E_UNKNOWNNAME : talvex::S_OK;
    }
    talvex::HRESULT Invoke(talvex::DISPID id, const talvex::IID&, talvex::LCID, talvex::WORD,
                           talvex::DISPPARAMS* params, talvex::VARIANT* result, talvex::EXCEPINFO*,
                           talvex::ULONG*) override {
        const int index = params->rgvarg[params->cArgs - 1].lVal;
        if (id == 1) {
            const auto found = elements.find(index);
            if (found == elements.end()) return talvex::DISP_E_EXCEPTION;
            return VariantCopy(result, &found->second);
        }
        if (refusesToStore) return talvex::DISP_E_EXCEPTION;
        return VariantCopy(&elements[index], &params->rgvarg[0]);
    }
};

class Object1C {
  public:
    explicit Object1C(const char* progID)
        : object_(
              talvex::create<talvex::ILanguageExtender>(progID, talvex::IID_ILanguageExtender)) {}

    // The result as 1C shows it; what the member hands out is in `out`, in order.
    std::string call(const char* name, const std::vector<talvex::Variant>& arguments = {}) {
        LONG method = -1;
        EXPECT_EQ(object_->FindMethod(talvex::String(std::string_view(name)).get(), &method),
                  talvex::S_OK)
            << name;
        Arguments array(arguments);
        talvex::Variant result;
        EXPECT_EQ(object_->CallAsFunc(method, &result, array.get()), talvex::S_OK) << name;
        out.clear();
        for (std::size_t i = 0; i < arguments.size(); ++i)
            if (arguments[i].vt == talvex::VT_EMPTY)
                out.push_back(array.text(static_cast<talvex::LONG>(i)));
        return result.utf8();
    }

    void set(const char* name, talvex::Variant value) {
        LONG property = -1;
        EXPECT_EQ(object_->FindProp(talvex::String(std::string_view(name)).get(), &property),
                  talvex::S_OK)
            << name;
        EXPECT_EQ(object_->SetPropVal(property, &value), talvex::S_OK) << name;
    }

    std::string lastError() {
        const std::string code = call("ПолучитьОшибку", {talvex::Variant()});
        return code + ": " + out[0];
    }

    std::vector<std::string> out;

  private:
    using LONG = talvex::LONG;
    talvex::Ptr<talvex::ILanguageExtender> object_;
};
