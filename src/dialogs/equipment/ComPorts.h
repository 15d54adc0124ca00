// The serial ports as a list of "COM1", "COM2" and so on, for devices of which nobody knows yet
// whether they are there.
#pragma once

#include "dialogs/frame/Page.h"

namespace talvex {

inline Setting& addComPorts(Page& page, const char* name, std::string_view caption, Place place,
                            int last) {
    std::vector<ListItem> ports;
    for (int port = 1; port <= last; ++port) ports.push_back({"COM" + std::to_string(port), port});
    Setting& list = page.add(DropDownList{name, caption, std::move(place), {}});
    list.setItems(ports);
    return list;
}

}  // namespace talvex
