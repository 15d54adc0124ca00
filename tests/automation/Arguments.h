// The arguments of a method as 1C:Enterprise passes them: one array of variants.
#pragma once

#include <string>
#include <vector>

#include <talvex/addin.h>
#include <talvex/client.h>

class Arguments {
  public:
    explicit Arguments(const std::vector<talvex::Variant>& values)
        : array_(talvex::SafeArrayCreateVector(talvex::VT_VARIANT, 0,
                                               static_cast<talvex::ULONG>(values.size()))) {
        // The array needs copies of its own, as the values are often temporaries that end before
        // the call is made.
        for (std::size_t i = 0; i < values.size(); ++i)
            SafeArrayPutElement(array_, static_cast<talvex::LONG>(i), &values[i]);
    }
    ~Arguments() { SafeArrayDestroy(array_); }
    // A copy would hold the same array, and both would destroy it.
    Arguments(const Arguments&) = delete;
    Arguments& operator=(const Arguments&) = delete;

    talvex::SAFEARRAY** get() { return &array_; }
    // Counts from 0 as the array does: text(1) is the method's second argument, as it stands after
    // the call.
    std::string text(talvex::LONG index) const {
        talvex::Variant value;
        SafeArrayGetElement(array_, index, &value);
        return value.utf8();
    }

  private:
    talvex::SAFEARRAY* array_;
};
