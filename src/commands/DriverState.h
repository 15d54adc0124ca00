// Every value that the automation properties read and write: inputs of the register's commands,
// their results, what the register last said of itself, and settings. The driver object is one;
// more of them keep copies. Guarded by the call lock of the automation object.
//
// In which of the two structs a field stands decides whether Assign copies it. Names that begin
// with F are not written by the host directly.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include <talvex/client.h>

#include "foundation/Currency.h"
#include "foundation/ECRDate.h"
#include "foundation/Shared.h"
#include "platform/Bytes.h"

namespace talvex {

// What a host set and read. Commands that the driver sends on its own account leave it as it was.
struct CopiedState {
    std::int32_t FLastFMRecordType{}, FPassword{}, FPassw{}, RegistryParamType{}, PreviousECRMode{},
        PrinterHeadTemperature{}, UpdateKeysResultCode{}, UpdateKeysStatus{}, FWUpdateFFDParams{2},
        FWUpdateFFDWaitInterval{3}, MarkingType2{}, CheckSum{}, DataOffset{}, NotificationCount{},
        NotificationNumber{}, NotificationSize{}, MeasureUnit{}, FWUpdDelayAfterReboot{},
        FWUpdDelayBeforeSearch{}, FWUpdDelayBeforeWrite{}, FWUpdWriteTimeout{},
        FWUpdateSearchTimeout{}, FirstDocumentNumber{}, LastDocumentNumber{}, CustomerCode{},
        RowNumber{1}, TableNumber{1}, FieldNumber{1}, Tax1{}, Tax2{}, Tax3{}, Tax4{}, Department{},
        RegisterNumber{}, ResultCode{}, ConnectionType{}, DocumentNumber{}, OperatorNumber{},
        ActivizationStatus{}, MFPStatus{}, KPKValue{}, ActivizationControlByte{},
        PrepareActivizationRemainCount{}, RequestType{}, ReadTimeout{}, FeedLineCount{},
        CheckType{}, CommandIndex{}, CurrentDozeInMilliliters{}, DeviceCode{6}, DrawerNumber{},
        ECRAdvancedMode{}, EjectDirection{}, EKLZResultCode{}, EscapePort{1000},
        EscapeTimeout{1000}, FieldSize{}, FirstLineNumber{1}, FirstSessionNumber{1}, FontType{},
        FreeRegistration{}, InfoType{}, KPKNumber{}, LastLineNumber{1}, LastSessionNumber{1},
        LineNumber{}, MAXValueOfField{}, MINValueOfField{}, OperationBlockFirstString{},
        PrintingAlignment{}, RegistrationNumber{}, RunningPeriod{1}, SlipDocumentLength{},
        SlipDocumentWidth{}, SlipEqualStringIntervals{}, StringNumber{}, StringQuantity{12},
        TestNumber{}, AccType{}, Address{}, DozeInMilliliters{}, EmergencyStopCode{},
        MaxRecoverCount{}, OperationCode{}, OperationType{}, ReadByte{}, RKNumber{},
        SlowingInMilliliters{}, StatusRK{}, SysAdminPassword{}, TRKNumber{}, WrittenByte{},
        ModelID{}, ModelParamNumber{}, Poll1{}, Poll2{}, BanknoteType{}, BanknoteCount{},
        CashAcceptorPollingMode{}, HRIPosition{}, ExciseCode{}, LastPrintResult{}, SearchTimeout{},
        HorizScale{}, VertScale{}, BarcodeFirstLine{}, SKNOStatus{}, SKNOError{}, LineLength{},
        GraphBufferType{}, FNCurrentDocument{}, FNDocumentData{}, FNLifeState{}, FNSessionState{},
        FNWarningFlags{}, FNSoftType{}, FiscalSign{}, TaxType{}, WorkMode{}, DocumentType{},
        DataLength{}, OFDPollPeriod{}, OFDPort{}, ReceiptNumber{}, DocumentCount{},
        InfoExchangeStatus{}, MessageState{}, MessageCount{}, ReportTypeInt{},
        RegistrationReasonCode{}, TagNumber{}, TagType{}, TagValueInt{}, TagValueLength{},
        PingTime{}, PingResult{}, RoundingSumm{}, PaymentTypeSign{}, PaymentItemSign{},
        CorrectionType{}, CalculationSign{}, OFDReadTimeout{}, DBDocType{}, OPBarcodeInputType{},
        OPRequisiteNumber{}, OPSystem{}, OPTransactionStatus{}, OPTransactionType{}, TagID{},
        SymbolCode{}, SymbolWidth{}, SymbolHeight{}, FileType{}, DelayOnDisconnect{300},
        MarkingType{}, RequestDocumentType{}, WorkModeEx{}, RegistrationReasonCodeEx{},
        FN5YearResource{}, FN30DayResource{}, AuthKeyStorageType{}, ItemStatus{}, CheckItemMode{},
        CheckItemLocalResult{}, KMServerCheckingStatus{}, KMServerErrorCode{},
        ItemSaleServerAllowed{}, SymbolicType{}, ConnectionStatus{}, FreeMemorySize{},
        MessageNumber{}, ProcessingCode{}, ItemNameLength{}, UpdateFirmwareMethod{},
        FNArchiveType{}, MarkingTypeEx{}, MCCheckStatus{}, MCNotificationStatus{}, MCCommandFlags{},
        MCCheckResultSavedCount{}, MCRealizationCount{}, MCStorageSize{}, CheckItemLocalError{},
        BrisvanErrorCode{}, BrisvanPayStatus{}, BrisvanProcessingID{1}, QRDisplayPortNumber{1},
        MCScannerComNumber{1}, MCScannerDeviceType{}, MCScannerFirmwareVersion{},
        MCScannerHardwareVersion{}, DocumentSize{}, FNOSUSupportStatus{}, ParentWnd{};
    std::uint32_t ECRSerial{}, LockTimeout{10000}, NewPasswordTI{}, NewSCPassword{}, SCPassword{};
    std::uint16_t FContentsOfOperationRegister{}, WareCode{}, RecordCount{}, DataBlockNumber{},
        ECRBuild{}, QuantityOfOperations{}, SessionNumber{};
    std::uint8_t ChangeFont{}, ChangeOffset{}, ChangeStringNumber{}, ChangeSumFont{},
        ChangeSumOffset{}, ChangeSymbolNumber{}, ClicheFont{}, ClicheOffset{}, ClicheStringNumber{},
        CheckingType{}, CopyOffset1{}, CopyOffset2{}, CopyOffset3{}, CopyOffset4{}, CopyOffset5{},
        CopyType{}, DepartmentFont{}, DepartmentOffset{}, DepartmentStringNumber{},
        DepartmentSymbolNumber{}, DiscountOnCheckFont{}, DiscountOnCheckOffset{},
        DiscountOnCheckStringNumber{}, DiscountOnCheckSumFont{}, DiscountOnCheckSumOffset{},
        DiscountOnCheckSumSymbolNumber{}, DiscountOnCheckSymbolNumber{}, EKLZFont{}, EKLZOffset{},
        EKLZStringNumber{}, FLastKPKDay{1}, FLastKPKHour{}, FLastKPKMin{}, FLastKPKMonth{10},
        FLastKPKYear{1}, FMOffset{}, FMResultCode{}, FMStringNumber{}, HeaderFont{}, HeaderOffset{},
        HeaderStringNumber{}, KPKFont{}, KPKOffset{}, MultiplicationFont{}, NumberOfCopies{},
        OperationNameFont{}, OperationNameOffset{}, OperationNameStringNumber{}, PriceFont{},
        PriceSymbolNumber{}, QuantityFont{}, QuantityFormat{}, QuantityOffset{},
        QuantityStringNumber{}, QuantitySymbolNumber{}, StringQuantityInOperation{}, SubTotalFont{},
        SubTotalOffset{}, SubTotalStringNumber{}, SubTotalSumFont{}, SubTotalSumOffset{},
        SubTotalSymbolNumber{}, Summ1Font{}, Summ1NameFont{}, Summ1NameOffset{}, Summ1Offset{},
        Summ1StringNumber{}, Summ1SymbolNumber{}, Summ2Font{}, Summ2NameFont{}, Summ2NameOffset{},
        Summ2Offset{}, Summ2StringNumber{}, Summ2SymbolNumber{}, Summ3Font{}, Summ3NameFont{},
        Summ3NameOffset{}, Summ3Offset{}, Summ3StringNumber{}, Summ3SymbolNumber{}, Summ4Font{},
        Summ4NameFont{}, Summ4NameOffset{}, Summ4Offset{}, Summ4StringNumber{}, Summ4SymbolNumber{},
        SummFont{}, SummOffset{}, SummStringNumber{}, SummSymbolNumber{}, Tax1NameFont{},
        Tax1NameOffset{}, Tax1NameSymbolNumber{}, Tax1RateFont{}, Tax1RateOffset{},
        Tax1RateSymbolNumber{}, Tax1SumFont{}, Tax1SumOffset{}, Tax1SumStringNumber{},
        Tax1SumSymbolNumber{}, Tax1TurnOverFont{}, Tax1TurnOverOffset{}, Tax1TurnOverStringNumber{},
        Tax1TurnOverSymbolNumber{}, Tax2NameFont{}, Tax2NameOffset{}, Tax2NameSymbolNumber{},
        Tax2RateFont{}, Tax2RateOffset{}, Tax2RateSymbolNumber{}, Tax2SumFont{}, Tax2SumOffset{},
        Tax2SumStringNumber{}, Tax2SumSymbolNumber{}, Tax2TurnOverFont{}, Tax2TurnOverOffset{},
        Tax2TurnOverStringNumber{}, Tax2TurnOverSymbolNumber{}, Tax3NameFont{}, Tax3NameOffset{},
        Tax3NameSymbolNumber{}, Tax3RateFont{}, Tax3RateOffset{}, Tax3RateSymbolNumber{},
        Tax3SumFont{}, Tax3SumOffset{}, Tax3SumStringNumber{}, Tax3SumSymbolNumber{},
        Tax3TurnOverFont{}, Tax3TurnOverOffset{}, Tax3TurnOverStringNumber{},
        Tax3TurnOverSymbolNumber{}, Tax4NameFont{}, Tax4NameOffset{}, Tax4NameSymbolNumber{},
        Tax4RateFont{}, Tax4RateOffset{}, Tax4RateSymbolNumber{}, Tax4SumFont{}, Tax4SumOffset{},
        Tax4SumStringNumber{}, Tax4SumSymbolNumber{}, Tax4TurnOverFont{}, Tax4TurnOverOffset{},
        Tax4TurnOverStringNumber{}, Tax4TurnOverSymbolNumber{}, TextFont{}, TextOffset{},
        TextStringNumber{}, TextSymbolNumber{}, TotalFont{}, TotalOffset{}, TotalStringNumber{},
        TotalSumFont{}, TotalSumOffset{}, TotalSymbolNumber{};
    bool FIsBlockedByWrongTaxPassword{}, MCCheckWithOSU{}, CorrectDateTimeOnOpenSession{},
        MCOSUSign{}, FWUpdateSaveCashCounter{}, DivisionalQuantity{}, FWUpdPrintStatus{},
        FeedAfterCut{}, RequestErrorDescription{}, UseWareCode{}, CutType{}, FieldType{},
        IsClearUnfiscalInfo{}, PointPosition{}, PresenterIn{}, PresenterOut{}, ReportType{true},
        TypeOfSumOfEntriesFM{true}, UseJournalRibbon{true}, UseReceiptRibbon{true},
        UseSlipDocument{}, CarryStrings{}, DelayedPrint{}, UseSlipCheck{}, CPLog{}, IsCheckClosed{},
        IsCheckMadeOut{}, Motor{}, Pistol{}, RecoverError165{}, SlowingValve{}, AutoSensorValues{},
        CheckFMConnection{}, CheckEJConnection{}, AutoStartSearch{}, CloudCashdeskEnabled{},
        OFDTicketReceived{}, ShowTagNumber{}, TaxValueEnabled{}, TaxValue1Enabled{},
        TaxValue2Enabled{}, TaxValue3Enabled{}, TaxValue4Enabled{}, TaxValue5Enabled{},
        TaxValue6Enabled{}, Summ1Enabled{}, AutoEoD{}, OFDExchangeSuspended{},
        AutoOFDExchange{true}, UseTaxDiscountBel{}, WrapStrings{true}, UpdateFirmwareSuspended{},
        PluginsEnabled{true}, MarkingOnly{}, MCScannerAutoSendMCStatus{}, FTagValueVLNIsBad{};
    std::int16_t RoughValve{}, OFDEnabled{}, BrisvanIsStatusFinal{}, BrisvanUseQRDisplay{};
    std::int64_t ECRINN{};
    Currency Summ1{}, Summ2{}, Summ3{}, Summ4{}, Change{}, CheckResult{}, ContentsOfCashRegister{},
        RegBuyRec{}, RegBuyReturnRec{}, RegBuyReturnSession{}, RegBuySession{}, RegSaleRec{},
        RegSaleReturnRec{}, RegSaleReturnSession{}, RegSaleSession{}, CurrentDozeInMoney{},
        DozeInMoney{}, TagValueFVLN{}, Discount1{}, Discount2{}, Discount3{}, Discount4{}, Price{};
    double FECRTime{}, FECRDate{}, Quantity{}, DiscountOnCheck{}, Date2{}, Time2{},
        TagValueDateTime{}, TagValueFVLND{};
    std::string RegistryParamName, RegistryParamValue, DeclarativeInput, DeclarativeOutput,
        FontHashHex, SerialNumber, BarCode{"0"}, ECRInput, ECROutput, MFPNumber, RNM, INN{"0"},
        EscapeIP{"127.0.0.1"}, KPKStr, CPLogFile, EmergencyStopCodeDescription, StatusRKDescription,
        ECRID, SKNOIdentifier, AuthKey, NewAuthKey, UserAttributeName, UserAttributeValue,
        FNImplementation, Numerator, Denominator, StringForPrinting, ValueOfFieldString,
        ResultCodeDescription, DocumentName, TableName, FieldName, ModelParamDescription,
        ErrorDescription, FNSoftVersion, KKTRegistrationNumber, OFDServer, CustomerEmail,
        TagValueStr, TagDescription, URL, DBFilePath, EmailAddress, OPIdPayment, OPRequisiteValue,
        Token, BlockData, GTIN, LoaderVersion, INNOFD, MCScannerStatusHex, MCScannerKeyHex,
        BrisvanCashRegisterCode, BrisvanClientPaymentID, BrisvanErrorMessage, BrisvanParamName,
        BrisvanProcessingPaymentID, BrisvanProcessingResponse, BrisvanServerPaymentID,
        QRDisplayText, BrisvanKDevice, BrisvanServerURL, BrisvanParamValue, MCScannerDeviceName,
        FTagValueVLN;
    Bytes DocumentData, TLVData, TagValueBin, LineData, DataBlock, TransferBytes;
    Variant ModelParamValue;
    Shared<bool> UseCommandTimeout;
    std::array<std::uint8_t, 96> Banknotes{};
};

// What holds for the register or the driver itself, so that going back would make it wrong.
struct KeptState {
    std::int32_t FECRMode{}, FUModel{}, FSlipStringInterval{24}, FLogicalNumber{1},
        FCurrentProtocolType{}, FTypeOfLastEntryFMEx{1}, FCommandRetryCount{},
        DisconnectOnIdleTimeout{}, FNMarkingFillPercentage{}, PermitActivizationCode{},
        QuantityFactor{}, PortNumber{}, PrintBarcodeText{}, AnswerCode{}, ErrorCode{},
        FCommandCode{}, FCommandDefTimeout{}, PayDepartment{}, IntervalValue{24}, IntervalNumber{1},
        ParamsPageIndex{}, RealPayDepartment{}, WaitForPrintingDelay{}, CardPayType{},
        JournalRowNumber{}, PrintBufferFormat{}, FinishDocumentMode{}, ReceiptOutputType{},
        CashControlPassword{}, AttributeNumber{}, TextBlockNumber{}, BlockType{}, BlockNumber{},
        BarcodeDataLength{}, BarcodeParameter1{}, BarcodeParameter2{}, BarcodeParameter3{},
        BarcodeParameter4{}, BarcodeParameter5{}, BarcodeStartBlockNumber{}, BinaryConversion{},
        SwapBytesMode{}, ModelParamIndex{}, FTimeZone{}, FAutoSetTimeZone{}, FModel{};
    std::uint32_t FLastKPKNumber{}, FFileVersionMS{}, FFileVersionLS{}, FIBMDocumentNumber{},
        FDriverMajorVersion{}, FDriverMinorVersion{}, FDriverRelease{}, FDriverBuild{}, CodePage{},
        ConnectionTimeout{}, StatusCommand{};
    std::uint16_t FECRFlags{}, FFMBuild{}, FFreeRecordInFM{}, FPrintWidth{}, FWaitPrintingTime{},
        FIBMLastBuyReceiptNumber{}, FIBMLastSaleReceiptNumber{}, FIBMLastReturnBuyReceiptNumber{},
        FIBMLastReturnSaleReceiptNumber{}, FPrintBufferLineNumber{}, FSummFactor{};
    std::uint8_t FECRMode8Status{}, FECRModeStatus{}, FFMFlags{}, FEKLZFlags{}, FIBMFlags{},
        FFontCount{}, FCharHeight{}, FCharWidth{}, FPrinterStatus{}, FIBMStatusByte1{},
        FIBMStatusByte2{}, FIBMStatusByte3{}, FIBMStatusByte4{}, FIBMStatusByte5{},
        FIBMStatusByte6{}, FIBMStatusByte7{}, FIBMStatusByte8{}, FFirstSessionDay{1},
        FFirstSessionMonth{10}, FFirstSessionYear{1}, FLastSessionDay{1}, FLastSessionMonth{10},
        FLastSessionYear{10}, FFMFlagsEx{}, FFMMode{}, FXState{}, FullECRMode{}, UCodePage{},
        UMajorProtocolVersion{}, UMajorType{}, UMinorProtocolVersion{}, UMinorType{},
        TransmitStatus{};
    bool FBatteryCondition{}, FEKLZIsPresent{}, FFM1IsPresent{}, FFM2IsPresent{}, FFMOverflow{},
        FIsBatteryLow{}, FIsDrawerOpen{}, FIsEKLZOverflow{}, FIsFM24HoursOver{}, FIsFMSessionOpen{},
        FIsLastFMRecordCorrupted{}, FIsPrinterLeftSensorFailure{}, FIsPrinterRightSensorFailure{},
        FJournalRibbonIsPresent{}, FJournalRibbonLever{}, FJournalRibbonOpticalSensor{},
        FLidPositionSensor{}, FTypeOfLastEntryFM{true}, FComputerNameChanged{},
        FCheckEJConnStatus{}, FIsASPDMode{}, FIsCorruptedFMRecords{},
        FISCorruptedFiscalizationInfo{}, FECRFlagsValid{}, FQuantityPointPosition{},
        FReceiptRibbonIsPresent{}, FReceiptRibbonLever{}, FReceiptRibbonOpticalSensor{},
        FSlipDocumentIsMoving{}, FSlipDocumentIsPresent{}, CrptCheck{}, DisconnectOnIdle{},
        FWUpdateSaveTables{true}, PrintJournalBeforeZReport{}, LineSwapBytes{}, FGetDeviceMetrics{},
        FGetExDeviceMetrics{}, FGetPrinterModel{}, FGetECRStatus{}, SaleError{}, MobilePayEnabled{},
        CardPayEnabled{}, JournalEnabled{}, CenterImage{true}, ShowProgress{}, TranslationEnabled{},
        AutoOpenSession{};
    std::int64_t TransmitQueueSize{}, TransmitSessionNumber{}, TransmitDocumentNumber{};
    Currency FLastKPKDocumentResult{}, Summ5{}, Summ6{}, Summ7{}, Summ8{}, Summ9{}, Summ10{},
        Summ11{}, Summ12{}, Summ13{}, Summ14{}, Summ15{}, Summ16{}, Summ17{}, Summ18{}, TaxValue{},
        DiscountValue{}, ChargeValue{}, TaxValue1{}, TaxValue2{}, TaxValue3{}, TaxValue4{},
        TaxValue5{}, TaxValue6{}, TaxValue7{}, TaxValue8{}, TaxValue9{}, TaxValue10{}, TaxValue11{},
        TaxValue12{};
    double FBatteryVoltage{}, FFMSoftDate{}, FECRSoftDate{}, FPowerSourceVoltage{};
    std::string FFMSoftVersion{"0.0"}, FEKLZNumber, FEKLZVersion, FDriverVersion,
        FECRSoftVersion{"0.0"}, CrptCdnListUrl, CrptExchangeCaCertPath, CrptToken, FCommandName,
        BlockDataHex, JournalRow, FileName, TextBlock, MethodName, PropertyName, FEncryptData,
        FEncryptedData, FDecryptData, FDecryptedData, AttributeValue, UDescription, DiscountName;
    Shared<bool> FConnected;
    Shared<std::int32_t> FCommandTimeout;
    Bytes FiscalSignOFD, KSAInfo, EKLZData, FRxData;
    TECRDateTime FIBMSessionDate{};
    TECRDate ECRSoftDateInt{};
    std::array<std::uint8_t, 199> Intervals{};
};

struct TDriverState : CopiedState, KeptState {
    void Assign(const TDriverState& source) { static_cast<CopiedState&>(*this) = source; }

    // Commands go out with FPassw: FPassword may show one that the register has told.
    void Set_Password(std::int32_t value) { FPassword = FPassw = value; }
    void Set_SlipStringInterval(std::int32_t value) {
        FSlipStringInterval = value;
        Intervals.fill(static_cast<std::uint8_t>(value));
    }
    std::int32_t IBMSessionDay() const { return FIBMSessionDate.Day; }
    std::int32_t IBMSessionMonth() const { return FIBMSessionDate.Month; }
    std::int32_t IBMSessionYear() const { return FIBMSessionDate.Year; }
    std::int32_t IBMSessionHour() const { return FIBMSessionDate.Hour; }
    std::int32_t IBMSessionMin() const { return FIBMSessionDate.Min; }
    std::int32_t IBMSessionSec() const { return FIBMSessionDate.Sec; }
};

}  // namespace talvex
