#include "dialogs/frame/Page.h"

namespace talvex {

void TfmLockParams(Page& page) {
    page.add(NumberEdit{"edtLockTimeout", "Таймаут блокировки порта, мс:", "LockTimeout"});
}

}  // namespace talvex
