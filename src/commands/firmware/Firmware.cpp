#include "commands/firmware/Firmware.h"

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex::firmware {

int UpdateFirmware(TFiscalPrinter& p) {
    p.ClearResult();
    if (p.UpdateFirmwareSuspended) return p.ResultCode;
    // What is asked of the register here is no business of plug-ins.
    const Kept host(p.PluginsEnabled, p.OFDExchangeSuspended);
    p.PluginsEnabled = false, p.OFDExchangeSuspended = true;
    return p.guarded([&] {
        constexpr int modelWithoutDFU = 152;
        IFirmwareUpdate* update = p.FirmwareUpdate();
        if (!update) RaiseError(result::NotSupported, GetRes(text::NotSupported));
        if (update->IsRunning()) RaiseError(result::UpdateRunning, GetRes(text::UpdateRunning));
        const int model = p.GetPrinterModel().ModelID;
        if (IsModelType2(model) || model == modelWithoutDFU)
            RaiseError(result::DFUNotSupported, GetRes(text::DFUNotSupported));
        p.Disconnect();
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
    return update ? update->StatusMessage() : "";
}

int SetDFUMode(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFEED).Number(0, 4)); }

}  // namespace talvex::firmware
