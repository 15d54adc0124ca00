#include "commands/firmware/Firmware.h"

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/firmware/FirmwareUpdateParams.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex::firmware {

namespace {

TFirmwareUpdateParams stored() {
    TFirmwareUpdateParams params;
    params.Load();
    return params;
}

// Hosts that set the same with every start disturb nobody.
template <class Value>
void store(TFiscalPrinter& p, Value TFirmwareUpdateParams::*field, const Value& value) {
    if (stored().*field == value) return;
    TFirmwareUpdateParams::Change([&](TFirmwareUpdateParams& params) { params.*field = value; });
    p.Plugins().SaveParams();
}

}  // namespace

int UpdateFirmware(TFiscalPrinter& p) {
    p.ClearResult();
    if (p.UpdateFirmwareSuspended) return p.ResultCode;
    // What is asked of the register here is no business of plug-ins.
    const Kept host(p.PluginsEnabled, p.OFDExchangeSuspended);
    p.PluginsEnabled = false, p.OFDExchangeSuspended = true;
    return p.guarded([&] {
        IFirmwareUpdate* update = p.FirmwareUpdate();
        if (!update) RaiseError(result::NotSupported, GetRes(text::NotSupported));
        if (update->IsRunning()) RaiseError(result::UpdateRunning, GetRes(text::UpdateRunning));
        update->Start(p);
        p.Plugins().Disconnect();
    });
}

int CancelFirmwareUpdate(TFiscalPrinter& p) {
    if (IFirmwareUpdate* update = p.FirmwareUpdate()) update->Stop();
    return p.ClearResult();
}

int GetUpdateFirmwareStatus(TFiscalPrinter& p) {
    const IFirmwareUpdate* update = p.FirmwareUpdate();
    return update ? update->Status() : 0;
}

std::string GetUpdateFirmwareStatusMessage(TFiscalPrinter& p) {
    const IFirmwareUpdate* update = p.FirmwareUpdate();
    return update ? GetRes(update->StatusMessage()) : "";
}

bool GetFWUpdateEnabled(TFiscalPrinter&) { return stored().Enabled; }
void SetFWUpdateEnabled(TFiscalPrinter& p, bool value) {
    store(p, &TFirmwareUpdateParams::Enabled, value);
}
std::string GetFWUpdateServerURL(TFiscalPrinter&) { return stored().ServerUrl; }
void SetFWUpdateServerURL(TFiscalPrinter& p, const std::string& value) {
    store(p, &TFirmwareUpdateParams::ServerUrl, value);
}
std::int32_t GetFWUpdatePollInterval(TFiscalPrinter&) { return stored().PollInterval; }
void SetFWUpdatePollInterval(TFiscalPrinter& p, std::int32_t value) {
    store(p, &TFirmwareUpdateParams::PollInterval, value);
}

int SetDFUMode(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFEED).Number(0, 4)); }

}  // namespace talvex::firmware
