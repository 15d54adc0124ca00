// The answers in which a register tells its state and what it is.

#include <talvex/talvex.h>

#include "commands/AnswerFields.h"
#include "commands/status/Status.h"
#include "foundation/BinUtils.h"
#include "foundation/Vocabulary.h"

namespace talvex {

namespace {

// 0x10: short status
constexpr AnswerField shortStatus[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 2, number<&Printer::SetECRFlags>},
    {3, 1, number<&Printer::SetECRMode>},
    {4, 1, number<&Printer::ECRAdvancedMode>},
    {7, 1, number<&Printer::FXState>},
    {8, 1, number<&Printer::FMResultCode>},
    {9, 1, number<&Printer::EKLZResultCode>},
    {9, 1, number<&Printer::UpdateKeysResultCode>},
    {11, 1, number<&Printer::PrinterHeadTemperature>},
    {12, 1, number<&Printer::PreviousECRMode>},
    {13, 1, number<&Printer::UpdateKeysStatus>},
};

void shortStatusRest(Printer& printer, const Answer& answer) {
    const ByteView data = answer.payload;
    // Both voltages are measured in steps of the register's converter.
    constexpr double fullBattery = 5.0 / 255, powerStep = 24.0 / 216;
    printer.FBatteryVoltage = Round2(data[6] * fullBattery * 100) / 100.0;
    printer.FPowerSourceVoltage = Round2(data[7] * powerStep * 100) / 100.0;
    printer.QuantityOfOperations = static_cast<std::uint16_t>(data[5] | data[10] << 8);
    printer.LastPrintResult = printer.KnownModel().GetCapLastPrintResult() ? data[14] : 0;
}

std::size_t shortStatusLength(const Printer& printer, ByteView) {
    return printer.KnownModel().GetCapLastPrintResult() ? 15 : 14;
}

// 0x11: full status. Behind byte 46 its fields depend on the model.
constexpr AnswerField fullStatus[] = {
    {0, 1, number<&Printer::OperatorNumber>},    {1, 2, version<&Printer::FECRSoftVersion>},
    {3, 2, number<&Printer::ECRBuild>},          {5, 3, date<&Printer::FECRSoftDate>},
    {8, 1, number<&Printer::FLogicalNumber>},    {9, 2, number<&Printer::DocumentNumber>},
    {11, 2, number<&Printer::SetECRFlags>},      {13, 1, number<&Printer::SetECRMode>},
    {14, 1, number<&Printer::ECRAdvancedMode>},  {15, 1, number<&Printer::PortNumber>},
    {16, 2, version<&Printer::FFMSoftVersion>},  {18, 2, number<&Printer::FFMBuild>},
    {20, 3, date<&Printer::FFMSoftDate>},        {23, 3, date<&Printer::FECRDate>},
    {26, 3, time<&Printer::FECRTime>},           {29, 1, number<&Printer::SetFMFlags>},
    {30, 4, number<&Printer::ECRSerial>},        {34, 2, number<&Printer::SessionNumber>},
    {36, 2, number<&Printer::FFreeRecordInFM>},  {38, 1, number<&Printer::RegistrationNumber>},
    {39, 1, number<&Printer::FreeRegistration>}, {40, 6, number<&Printer::ECRINN>},
};

bool hasLongSerial(const Printer& printer) {
    return printer.KnownModel().GetLongSerialDigitCount() > 0 && printer.IsProtocolAtLeast(1, 13);
}

std::uint32_t registerNumber(ByteView status) {
    return static_cast<std::uint32_t>(numberOf(status.subspan(30, 4)));
}

std::size_t fullStatusLength(const Printer& printer, ByteView status) {
    if (printer.isReplacedBy(registerNumber(status))) return 0;  // by one of an unknown model
    const TPrinterModel& model = printer.KnownModel();
    return 46 + 2 * (model.GetCapVarnok() + model.GetCapSKNO() + hasLongSerial(printer));
}

std::string serialNumberText(const Printer& printer, ByteView serial, ByteView highPart) {
    const TPrinterModel& model = printer.KnownModel();
    if (!highPart.empty()) {
        Bytes whole(serial.begin(), serial.end());
        if (numberOf(highPart) != 0xFFFF)  // which means that there is none
            whole.insert(whole.end(), highPart.begin(), highPart.end());
        return numberText(whole, model.GetLongSerialDigitCount());
    }
    const std::string text = numberText(serial, 8);
    return model.GetCapFN() && !text.empty() ? text.substr(text.size() - 6) : text;
}

void fullStatusRest(Printer& printer, const Answer& answer) {
    const ByteView data = answer.payload;
    // GetECRStatus asks such a one again. Its money units hold from now on.
    if (printer.NoteRegister(registerNumber(data))) return printer.SetECRFlags(printer.FECRFlags);
    printer.ECRSoftDateInt = {data[5], data[6], data[7]};
    printer.INN = innText(printer, data.subspan(40, 6));

    std::size_t next = 46;
    const auto take = [&](bool present) {
        const ByteView field = data.subspan(next, present ? 2 : 0);
        next += field.size();
        return field;
    };
    const ByteView varnok = take(printer.KnownModel().GetCapVarnok());
    printer.SetFMFlagsEx(varnok.empty() ? 0 : varnok[0]);
    printer.FFMMode = varnok.empty() ? 0 : varnok[1];
    const ByteView highPart = take(hasLongSerial(printer));
    const std::string serial = serialNumberText(printer, data.subspan(30, 4), highPart);
    if (const ByteView skno = take(printer.KnownModel().GetCapSKNO()); !skno.empty())
        printer.SKNOStatus = static_cast<std::int32_t>(numberOf(skno));

    printer.NoteSerialNumber(serial);
    printer.Known().FGetECRStatus = true;
}

// 0xFC: what device it is
constexpr AnswerField deviceMetrics[] = {
    {0, 1, number<&Printer::UMajorType>},
    {1, 1, number<&Printer::UMinorType>},
    {2, 1, number<&Printer::UMajorProtocolVersion>},
    {3, 1, number<&Printer::UMinorProtocolVersion>},
    {4, 1, number<&Printer::FUModel>},
    {5, 1, number<&Printer::UCodePage>},
};

void deviceMetricsRest(Printer& printer, const Answer& answer) {
    printer.UDescription = printer.Translate(printer.DeviceToStr(answer.payload.subspan(6)));
    printer.FModel = MetricsToModel(printer.FUModel, printer.UMajorType, printer.UMinorType,
                                    printer.UMajorProtocolVersion, printer.UMinorProtocolVersion);
    printer.Known().FGetDeviceMetrics = true;
}

// 0xF701: what the model can do. A bit for each ability, lowest first; then its numbers.
constexpr int abilities[][8] = {
    {mpCapJrnSensor, mpCapRecSensor, mpCapJrnOpticalSensor, mpCapRecOpticalSensor, mpCapCoverSensor,
     mpCapJrnLeverSensor, mpCapRecLeverSensor, mpCapSlpDocumentHiSensor},
    {mpCapSlpDocumentLoSensor, mpCapPresenter, mpCapPresenterCommands, mpCapEKLZOverflowSensor,
     mpCapEJournal, mpCapCutterPresent, mpCapCashDrawerAsPresenter, mpCapCashDrawerSensor},
    {mpCapPrsPaperInSensor, mpCapPrsPaperOutSensor, mpCapBillAcceptor, mpCapTaxKeyboard,
     mpCapJournal, mpCapSlip, mpCapNonfiscalDocument, mpCapVarnok},
    {mpCapInnLeadingZeros, mpCapRnmLeadingZeros, mpSwapLineBytes, mpCapTaxPasswordLock,
     mpCapAltProtocol, mpCapWrapNonFiscalString, mpCapWrapWithFontNonFiscapString,
     mpCapWrapFiscalString},
    {mpCapWrapWithFontFiscalString, mpCapChiefCashier, mpCapLastPrintResult, mpCapLoadBlockGraphics,
     mpCapErrorDescription, mpCapPrintFlagsGraphics, mpCapSKNO, mpCapMFP},
    {mpCapEJ5, mpCapDrawScale, mpCapGraphics512, mpCapFN, mpCapEoD, mpCapTagAutoPrint,
     mpCap2DBarcodeFooter, mpCapFN11},
    {mpCapCorrectionAsRec, mpCapExtendedErrorCode, mpCapFDExtendedAnswer, mpCapAuthorization},
};

struct ModelNumber {
    std::size_t offset;
    std::size_t width;
    int parameter;
    bool zeroWhenAbsent = false;  // others keep the model's value when the answer ends before them
};

constexpr ModelNumber modelNumbers[] = {
    {8, 1, mpFont1Width},
    {9, 1, mpFont2Width},
    {10, 1, mpFirstDrawLine},
    {11, 1, mpInnDigitCount},
    {12, 1, mpRnmDigitCount},
    {13, 1, mpLongRnmDigitCount},
    {14, 1, mpLongSerialDigitCount},
    {15, 4, mpDefaultTaxPassword},
    {19, 4, mpDefaultSysPassword},
    {23, 1, mpBluetoothTableNumber},
    {24, 1, mpTaxCalcField},
    {25, 2, mpMaxCmdLength},
    {27, 1, mpMaxLineWidth},
    {28, 1, mpMaxLineWidth512, true},
    {29, 2, mpMaxLineCount512, true},
    {31, 1, mpFSTableNumber},
    {32, 1, mpOFDTableNumber},
    {33, 1, mpEmbeddedTableNumber},
    {34, 1, mpFFDVersionTableNumber},
    {35, 1, mpFFDVersionFieldNumber},
};

void modelParameters(Printer& printer, const Answer& answer) {
    const ByteView data = answer.payload;
    TPrinterModel& model = printer.KnownModel();
    for (std::size_t byte = 0; byte < std::size(abilities); ++byte)
        for (int bit = 0; bit < 8; ++bit)
            if (const int parameter = abilities[byte][bit])
                model.SetParamValue(parameter, data[byte] >> bit & 1);
    for (const ModelNumber& field : modelNumbers) {
        const bool present = field.offset + field.width <= data.size();
        if (present || field.zeroWhenAbsent)
            model.SetParamValue(field.parameter,
                                present ? numberOf(data.subspan(field.offset, field.width)) : 0);
    }
    printer.Known().FGetExDeviceMetrics = true;
}

// 0xF710: the print buffer, whose answer depends on what the request's third byte asks for
constexpr AnswerField bufferLineNumber[] = {{0, 1, number<&Printer::LineNumber>}};
constexpr AnswerField bufferLines[] = {{0, rest, raw<&Printer::LineData>}};

const AnswerLayout* printBuffer(const Printer&, const Answer& answer) {
    static constexpr AnswerLayout number = {.least = 1, .fields = bufferLineNumber};
    static constexpr AnswerLayout lines = {.fields = bufferLines};
    const int request = answer.command.size() > 2 ? answer.command[2] : 0;
    if (request == 0) return &number;
    return request == 2 || request == 3 ? &lines : nullptr;
}

// 0xF9: printer status
constexpr AnswerField printerStatus[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 1, number<&Printer::FPrinterStatus>},
};

// 0xD0, 0xD1: status in another maker's terms
constexpr AnswerField ibmStatus[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 3, date<&Printer::FECRDate>},
    {4, 3, time<&Printer::FECRTime>},
    {7, 2, number<&Printer::SessionNumber>},
    {9, 4, number<&Printer::FIBMDocumentNumber>},
    {13, 2, number<&Printer::FIBMLastSaleReceiptNumber>},
    {15, 2, number<&Printer::FIBMLastBuyReceiptNumber>},
    {17, 2, number<&Printer::FIBMLastReturnSaleReceiptNumber>},
    {19, 2, number<&Printer::FIBMLastReturnBuyReceiptNumber>},
    {27, 6, money<&Printer::Summ1>},
    {33, 1, number<&Printer::FIBMStatusByte1>},
    {34, 1, number<&Printer::FIBMStatusByte2>},
    {35, 1, number<&Printer::FIBMStatusByte3>},
    {36, 1, number<&Printer::FIBMStatusByte4>},
    {37, 1, number<&Printer::FIBMStatusByte5>},
    {38, 1, number<&Printer::FIBMStatusByte6>},
    {39, 1, number<&Printer::FIBMStatusByte7>},
    {40, 1, number<&Printer::FIBMStatusByte8>},
    {41, 1, number<&Printer::FIBMFlags>},
};

void ibmSessionStart(Printer& printer, const Answer& answer) {
    const auto* d = answer.payload.data() + 21;
    printer.FIBMSessionDate = {d[0], d[1], d[2], d[3], d[4], d[5]};
    status::LogIBMStatusBytes(printer, false);
}

constexpr AnswerField shortIbmStatus[] = {
    {0, 1, number<&Printer::OperatorNumber>},  {1, 1, number<&Printer::FIBMStatusByte1>},
    {2, 1, number<&Printer::FIBMStatusByte2>}, {3, 1, number<&Printer::FIBMStatusByte3>},
    {4, 1, number<&Printer::FIBMStatusByte4>}, {5, 1, number<&Printer::FIBMStatusByte5>},
    {6, 1, number<&Printer::FIBMStatusByte6>}, {7, 1, number<&Printer::FIBMStatusByte7>},
    {8, 1, number<&Printer::FIBMStatusByte8>}, {9, 1, number<&Printer::FIBMFlags>},
};

void logShortIbmStatus(Printer& printer, const Answer&) {
    status::LogIBMStatusBytes(printer, true);
}

// 0x6B: the register's own text of an error, for the host's request or for the last result
void errorText(Printer& printer, const Answer& answer) {
    const std::string text = answer.payload.size() > 1 ? printer.DeviceToStr(answer.payload) : "";
    (printer.AsksForErrorText() ? printer.ErrorDescription : printer.ResultCodeDescription) = text;
}

// 0x15: exchange parameters of a port. Those of the network port have no room in the answer, and
// the link must not take what is left of them.
void exchangeParameters(Printer& printer, const Answer& answer) {
    constexpr int networkPort = 128;
    if (answer.command.size() > 5 && answer.command[5] == networkPort) return;
    PortAnswer& port = printer.Port;
    if (printer.KnownModel().GetCapVarnok()) {
        port.TCPPort = DecodeTCPPort(answer.payload[0]);
    } else {
        port.BaudRate = answer.payload[0];
    }
    port.Timeout = ByteToTimeout(answer.payload[1]);
}

constexpr AnswerField fontParameters[] = {
    {0, 2, number<&Printer::FPrintWidth>},
    {2, 1, number<&Printer::FCharWidth>},
    {3, 1, number<&Printer::FCharHeight>},
    {4, 1, number<&Printer::FFontCount>},
};

constexpr AnswerField memoryByte[] = {{0, 1, number<&Printer::ReadByte>}};

constexpr AnswerLayout layouts[] = {
    {.first = 0x10,
     .lengthOf = shortStatusLength,
     .fields = shortStatus,
     .special = shortStatusRest},
    {.first = 0x11,
     .least = 46,
     .lengthOf = fullStatusLength,
     .fields = fullStatus,
     .special = fullStatusRest},
    {.first = 0x15, .least = 2, .special = exchangeParameters},
    {.first = 0x26, .least = 5, .fields = fontParameters},
    {.first = 0x6B, .least = 1, .special = errorText},
    {.first = 0xD0,
     .least = 42,
     .fields = ibmStatus,
     .special = ibmSessionStart,
     .carriesSums = true},
    {.first = 0xD1, .least = 10, .fields = shortIbmStatus, .special = logShortIbmStatus},
    {.first = 0xF701, .least = 28, .special = modelParameters},
    {.first = 0xF710, .more = printBuffer},
    {.first = 0xF9, .least = 2, .fields = printerStatus},
    {.first = 0xFC, .least = 6, .fields = deviceMetrics, .special = deviceMetricsRest},
    {.first = 0xFD, .least = 1, .fields = memoryByte},
};

// Commands whose answer tells the operator's number and nothing else.
constexpr AnswerField operatorOnly[] = {{0, 1, number<&Printer::OperatorNumber>}};

constexpr AnswerLayout operatorLayouts[] = {
    {.first = 0x12, .last = 0x13, .fields = operatorOnly},
    {.first = 0x17, .fields = operatorOnly},
    {.first = 0x19, .fields = operatorOnly},
    {.first = 0x25, .fields = operatorOnly},
    {.first = 0x28, .last = 0x2C, .fields = operatorOnly},
    {.first = 0x2F, .fields = operatorOnly},
    {.first = 0x40, .last = 0x46, .fields = operatorOnly},
    {.first = 0x4A, .fields = operatorOnly},
    {.first = 0x4C, .last = 0x4F, .fields = operatorOnly},
    {.first = 0x55, .last = 0x56, .fields = operatorOnly},
    {.first = 0x72, .last = 0x75, .fields = operatorOnly},
    {.first = 0x78, .last = 0x7E, .fields = operatorOnly},
    {.first = 0x80, .last = 0x84, .fields = operatorOnly},
    {.first = 0x86, .last = 0x88, .fields = operatorOnly},
    {.first = 0x8A, .last = 0x8D, .fields = operatorOnly},
    {.first = 0x8F, .fields = operatorOnly},
    {.first = 0xB0, .fields = operatorOnly},
    {.first = 0xC0, .last = 0xC5, .fields = operatorOnly},
    {.first = 0xCB, .fields = operatorOnly},
    {.first = 0xD5, .fields = operatorOnly},
    {.first = 0xD8, .last = 0xD9, .fields = operatorOnly},
    {.first = 0xDC, .last = 0xE4, .fields = operatorOnly},
    {.first = 0xE7, .fields = operatorOnly},
    {.first = 0xF0, .last = 0xF1, .fields = operatorOnly},
};

}  // namespace

std::span<const AnswerLayout> statusAnswers() { return layouts; }
std::span<const AnswerLayout> operatorAnswers() { return operatorLayouts; }

}  // namespace talvex
