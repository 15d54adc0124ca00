// Registers behind the remote driver server, which is reached over TCP or over DCOM.

#include "dialogs/connection/LinkFields.h"

namespace talvex {

void TfmTCPParams(Page& page) {
    Setting& speed = addBaudRate(page);
    Setting& port = addComNumber(page);
    Setting& timeout = addTimeout(page);
    Setting& tcpPort = addTCPPort(page);
    Setting& address = page.add(AddressEdit{"edtIPAddress", "IP адрес", "IPAddress"});
    Setting& computer = page.add(AddressEdit{"edtComputerName", "Компьютер:", "ComputerName"});
    Setting& which = page.add(RadioButtons{
        {{"rbComputer", "Компьютер:", 0}, {"rbIPAddress", "IP адрес", 1}}, "UseIPAddress"});
    page.arrange({{port.widget()},
                  {speed.widget()},
                  {timeout.widget()},
                  {which.widgets()[0], computer.widget()},
                  {which.widgets()[1], address.widget()},
                  {tcpPort.widget()}});
}

void TfmDCOMParams(Page& page) {
    Setting& speed = addBaudRate(page);
    Setting& port = addComNumber(page);
    Setting& timeout = addTimeout(page);
    Setting& computer = page.add(AddressEdit{"edtComputerName", "Компьютер:", "ComputerName"});
    page.arrange({{port.widget()}, {speed.widget()}, {timeout.widget()}, {computer.widget()}});
}

}  // namespace talvex
