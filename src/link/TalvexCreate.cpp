#include "link/TalvexCreate.h"

#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"

namespace talvex {

Ptr<ITalvex49> Talvex_create() {
    Ptr<ITalvex49> object;
    const HRESULT created =
        CoCreateInstance(CLSID_VXTalvex, nullptr, IID_ITalvex49, object.receiveVoid());
    if (SUCCEEDED(created)) return object;
    RaiseError(result::RemoteFailure,
               Format("%s %s (%x)", GetRes(text::RemoteFailure), lastErrorText(), created));
}

}  // namespace talvex
