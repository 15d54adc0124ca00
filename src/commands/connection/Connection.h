// How the host chooses the register that it talks to: logical devices, the port and its exchange
// parameters, the search for a register. And how long each command may take.
#pragma once

#include <string>

namespace talvex {

class TFiscalPrinter;

namespace connection {

int AddLD(TFiscalPrinter& p);
int DeleteLD(TFiscalPrinter& p);
int EnumLD(TFiscalPrinter& p);
int GetActiveLD(TFiscalPrinter& p);
int SetActiveLD(TFiscalPrinter& p);  // from the next command on
int GetParamLD(TFiscalPrinter& p);
int SetParamLD(TFiscalPrinter& p);

int LockPort(TFiscalPrinter& p);
int UnlockPort(TFiscalPrinter& p);
int LockPortTimeout(TFiscalPrinter& p);
int AdminUnlockPort(TFiscalPrinter& p);
int AdminUnlockPorts(TFiscalPrinter& p);
std::string GetPortNames(TFiscalPrinter& p);
int FindDevice(TFiscalPrinter& p);  // tries every serial port at every speed
int SetExchangeParam(TFiscalPrinter& p);
int GetExchangeParam(TFiscalPrinter& p);
// Makes the register speak the protocol that ProtocolType names, by way of the one it speaks now.
int ChangeProtocol(TFiscalPrinter& p);

int GetCommandParams(TFiscalPrinter& p);
int SetCommandParams(TFiscalPrinter& p);
int SetAllCommandsParams(TFiscalPrinter& p);
int SetDefCommandsParams(TFiscalPrinter& p);
int SaveCommandParams(TFiscalPrinter& p);
void LoadCommandParams(TFiscalPrinter& p);

}  // namespace connection
}  // namespace talvex
