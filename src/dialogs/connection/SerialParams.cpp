#include "dialogs/connection/LinkFields.h"

namespace talvex {

void TfmSerialParams(Page& page) {
    Setting& speed = addBaudRate(page);
    Setting& port = addComNumber(page);
    Setting& timeout = addTimeout(page);
    page.arrange({{port.widget()}, {speed.widget()}, {timeout.widget()}});
}

}  // namespace talvex
