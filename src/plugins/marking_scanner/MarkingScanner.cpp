#include "plugins/marking_scanner/MarkingScanner.h"

#include "commands/FiscalPrinter.h"
#include "commands/marking/MarkingState.h"
#include "foundation/BinUtils.h"
#include "foundation/Texts.h"
#include "plugins/marking_scanner/VMCScanner.h"

namespace talvex::scanner {

namespace {

const TLogger logger("TFiscalPrinter");

class MarkingScanner : public IMarkingScanner {
  public:
    void SendMCStatus(int comNumber, ByteView status) override {
        TVMCScanner(comNumber).SendMCStatus(status);
    }
};

void show(TFiscalPrinter& p, const TVMCDeviceInfoRec& info) {
    p.MCScannerDeviceType = info.DeviceType;
    p.MCScannerFirmwareVersion = info.FirmwareVer;
    p.MCScannerHardwareVersion = info.HardwareVer;
}

}  // namespace

int SearchDevice(TFiscalPrinter& p) {
    return p.guarded([&] {
        logger.Debug("MCScannerSearchDevice");
        TSearchScanner search;
        if (!search.Search()) RaiseError(result::NoConnection, GetRes(text::NoConnection));
        p.MCScannerComNumber = search.ComNumber;
        p.MCScannerDeviceName = GetRes(search.DeviceInfo.DeviceName());
        show(p, search.DeviceInfo);
    });
}

int ReadDeviceStatus(TFiscalPrinter& p) {
    return p.guarded([&] {
        logger.Debug("MCScannerReadDeviceStatus");
        show(p, TVMCScanner(p.MCScannerComNumber).GetDeviceInfo());
    });
}

int ReadKey(TFiscalPrinter& p) {
    return p.guarded([&] {
        logger.Debug("MCScannerReadKey");
        p.MCScannerKeyHex = StrToHex(TVMCScanner(p.MCScannerComNumber).ReadKey());
    });
}

void Install(TFiscalPrinter& p) {
    static auto& scanner = *new MarkingScanner;  // lives as long as the process
    p.Marking().scanner = &scanner;
}

}  // namespace talvex::scanner
