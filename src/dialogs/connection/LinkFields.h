// Fields that several connection pages and dialogs have.
#pragma once

#include "dialogs/frame/Page.h"

namespace talvex {

Setting& addBaudRate(Page& page, Place place = "BaudRate");
Setting& addComNumber(Page& page, Place place = "ComNumber");
Setting& addTimeout(Page& page, Place place = "Timeout");
Setting& addTCPPort(Page& page, Place place = "TCPPort");
Setting& addProtocolType(Page& page);

}  // namespace talvex
