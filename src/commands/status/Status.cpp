#include "commands/status/Status.h"

#include <span>
#include <string_view>

#include <talvex/talvex.h>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"

namespace talvex::status {

namespace {

// The texts of the numbers from `first` on; any other number gives `unknown` with the number in it.
std::string lookUp(int number, int first, std::span<const std::string_view> texts,
                   std::string_view unknown) {
    const std::int64_t index = std::int64_t{number} - first;
    if (index >= 0 && index < static_cast<std::int64_t>(texts.size())) return GetRes(texts[index]);
    return Format(GetRes(unknown), number);
}

// What it tells beyond the short one stands in properties that hold the host's document or item.
int fullStatusAsShort(TFiscalPrinter& p) {
    const Kept host(p.FLogicalNumber, p.DocumentNumber, p.PortNumber, p.FECRDate, p.FECRTime,
                    p.ECRSerial, p.SerialNumber, p.SessionNumber, p.FFreeRecordInFM,
                    p.RegistrationNumber, p.FreeRegistration, p.ECRINN, p.INN, p.FFMMode,
                    p.FLastFMRecordType, p.SKNOStatus);
    const std::uint8_t flags = p.FFMFlags, moreFlags = p.FFMFlagsEx;
    const int code = p.GetECRStatus();
    p.SetFMFlags(flags);
    p.SetFMFlagsEx(moreFlags);
    return code;
}

}  // namespace

int GetStatus(TFiscalPrinter& p) {
    if (p.StatusCommand == STATUS_COMMAND_SHORT) return p.GetShortECRStatus();
    if (p.StatusCommand == STATUS_COMMAND_LONG) return fullStatusAsShort(p);
    return p.GetCapGetShortECRStatus() ? p.GetShortECRStatus() : fullStatusAsShort(p);
}

std::string ECRModeDescription(TFiscalPrinter& p) { return GetECRModeDescription(p.FullECRMode); }
std::string PollDescription(TFiscalPrinter& p) { return PollToDescription(p.Poll1, p.Poll2); }

std::string ECRAdvancedModeDescription(TFiscalPrinter& p) {
    static constexpr std::string_view texts[] = {
        "Бумага присутствует",
        "Пассивное отсутствие бумаги",
        "Активное отсутствие бумаги",
        "После активного отсутствия бумаги",
        "Фаза печати операции полных фискальных отчетов",
        "Фаза печати операции",
    };
    return lookUp(p.ECRAdvancedMode, 0, texts, "Неизвестный подрежим устройства (%d)");
}

std::string DeviceCodeDescription(TFiscalPrinter& p) {
    static constexpr std::string_view texts[] = {
        "Накопитель ФП1",     "Накопитель ФП2",        "Часы", "VNRAM", "Процессор ФП",
        "Память программ ФР", "Оперативная память ФР",
    };
    return lookUp(p.DeviceCode, 1, texts, "Неизвестный код устройства (%d)");
}

std::string UCodePageText(TFiscalPrinter& p) {
    static constexpr std::string_view texts[] = {
        "Русская",    "Английская", "Эстонская",  "Казахская",   "Белорусская", "Армянская",
        "Грузинская", "Украинская", "Киргизская", "Туркменская", "Молдавская",
    };
    return lookUp(p.UCodePage, 0, texts, "Неизвестная");
}

}  // namespace talvex::status
