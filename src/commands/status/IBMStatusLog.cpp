
#include <span>
#include <string_view>

#include "commands/FiscalPrinter.h"
#include "commands/status/Status.h"
#include "platform/Date.h"

namespace talvex::status {

namespace {

const TLogger logger("TFiscalPrinter");

using Names = std::string_view[8];

// Of the status bytes, from bit 0 on. Bytes without names are those that the maker left open.
constexpr Names statusBits[] = {
    {"Command complete", "Cash receipt right home position", "Left home position",
     "Document right home position", "Reserved. Always 0", "Ribbon cover open",
     "Cash receipt print error", "Command reject"},
    {"Document ready", "Document present under the front sensor",
     "Document present under the top sensor", "Reserved. Always equals 1", "Print buffer held",
     "Open throat position", "Buffer empty", "Buffer Full"},
    {"Memory sector is full", "Home error", "Document error",
     "Flash EPROM load error or MCT load error", "Reserved. Always equals 0",
     "User flash storage sector is full", "Firmware error", "Command complete"},
    {},
    {"Printer ID Request Address command", "EC Level", "MICR Read", "MCT Read", "User flash read",
     "Reserved. Defaults to 1", "Reserved", "Reserved"},
    {},
    {"Station selection low order bit", "Reserved", "Reserved", "Cash drawer status",
     "Print key pressed", "Reserved. Defaults to 1", "Station Selection high order bit",
     "Document feed error"},
    {"Fiscal offline mode", "Fiscal offline mode", "Fiscal offline mode", "Reserved", "Reserved",
     "Reserved", "Reserved", "Reserved"},
};

constexpr std::string_view flags[] = {"Serialized", "Fiscalized", "Activated", "Session opened",
                                      "24 hours finished"};
constexpr std::string_view shortFlags[] = {"Print buffer empty"};

void logBits(int value, std::span<const std::string_view> names) {
    for (std::size_t bit = 0; bit < names.size(); ++bit)
        if (!names[bit].empty()) logger.Debug(" [{}] {}", value >> bit & 1 ? '+' : ' ', names[bit]);
}

void logHeader(const TFiscalPrinter& printer) {
    logger.Debug("IBM Date: {}", dateToText(printer.FECRDate).value_or(""));
    logger.Debug("IBM Time: {}", dateToText(printer.FECRTime).value_or(""));
    logger.Debug("IBM Session Number: {}", printer.SessionNumber);
    logger.Debug("IBM Doc Number: {}", printer.FIBMDocumentNumber);
    logger.Debug("IBM Sale rec number: {}", printer.FIBMLastSaleReceiptNumber);
    logger.Debug("IBM Buy rec number: {}", printer.FIBMLastBuyReceiptNumber);
    logger.Debug("IBM Return sale rec number: {}", printer.FIBMLastReturnSaleReceiptNumber);
    logger.Debug("IBM Return buy rec number: {}", printer.FIBMLastReturnBuyReceiptNumber);
    const TECRDateTime& opened = printer.FIBMSessionDate;
    logger.Debug("IBM Open session Date: {:02}.{:02}.{:02}", opened.Day, opened.Month, opened.Year);
    logger.Debug("IBM Open session Time: {:02}:{:02}:{:02}", opened.Hour, opened.Min, opened.Sec);
    logger.Debug("IBM cash total {}", CurrencyToStr(printer.Summ1));
}

}  // namespace

void LogIBMStatusBytes(const TFiscalPrinter& p, bool isShort) {
    if (!Logger().Enabled()) return;
    if (!isShort) logHeader(p);
    const std::uint8_t bytes[] = {p.FIBMStatusByte1, p.FIBMStatusByte2, p.FIBMStatusByte3,
                                  p.FIBMStatusByte4, p.FIBMStatusByte5, p.FIBMStatusByte6,
                                  p.FIBMStatusByte7, p.FIBMStatusByte8};
    for (std::size_t i = 0; i < std::size(bytes); ++i) {
        logger.Debug("IBM Status byte {} = {:02X}", i + 1, bytes[i]);
        logBits(bytes[i], statusBits[i]);
    }
    logger.Debug("IBM Flags = {:02X}", p.FIBMFlags);
    if (isShort) {
        logBits(p.FIBMFlags, shortFlags);
    } else {
        logBits(p.FIBMFlags, flags);
    }
}

}  // namespace talvex::status
