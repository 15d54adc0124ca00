// Every value that the automation properties read and write: inputs of the register's commands,
// their results, what the register last said of itself, and settings. The driver object is one;
// more of them keep copies. Guarded by the call lock of the automation object.
//
// In which of the three structs a field stands decides what puts its value back: for CopiedState
// RestoreState and keepHostValues, for HeardState only the latter, for KeptState nothing.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include <talvex/client.h>

#include "foundation/Currency.h"
#include "foundation/ECRDate.h"
#include "foundation/Shared.h"
#include "platform/Bytes.h"

namespace talvex {

// What a host set and read. Commands that the driver sends on its own account leave it as it was.
struct CopiedState {
    CopiedState();
    CopiedState(const CopiedState&);
    CopiedState& operator=(const CopiedState&);
    ~CopiedState();

    // The call: who asks, how it ended, what went over the line
    std::int32_t FPassword{};
    std::int32_t FPassw{};
    std::int32_t ResultCode{};
    std::int32_t SysAdminPassword{};
    std::int32_t ParentWnd{};
    bool RequestErrorDescription{};
    std::optional<Bytes> FECRInput;  // the last exchange, as bytes until somebody wants to read it
    std::optional<Bytes> FECROutput;
    std::string ResultCodeDescription;
    std::string ErrorDescription;

    // Connection and settings
    std::int32_t RegistryParamType{};
    std::int32_t ConnectionType{};
    std::int32_t CommandIndex{};
    std::int32_t EscapePort{1000};
    std::int32_t EscapeTimeout{1000};
    std::int32_t SearchTimeout{};
    std::int32_t DelayOnDisconnect{300};
    std::int32_t ConnectionStatus{};
    std::uint32_t LockTimeout{10000};
    bool CPLog{};
    bool CheckFMConnection{};
    bool CheckEJConnection{};
    bool AutoStartSearch{};
    bool PluginsEnabled{true};
    std::string RegistryParamName;
    std::string RegistryParamValue;
    std::string EscapeIP{"127.0.0.1"};
    std::string CPLogFile;
    Shared<bool> UseCommandTimeout;

    // What the register is
    std::int32_t DeviceCode{6};
    std::int32_t ModelID{};
    std::int32_t ModelParamNumber{};
    std::int32_t AuthKeyStorageType{};
    std::uint32_t ECRSerial{};
    std::uint32_t NewSCPassword{};
    std::uint32_t SCPassword{};
    std::uint16_t ECRBuild{};
    bool PointPosition{};
    bool AutoSensorValues{};
    std::int64_t ECRINN{};
    std::string SerialNumber;
    std::string RNM;
    std::string INN{"0"};
    std::string ECRID;
    std::string AuthKey;
    std::string NewAuthKey;
    std::string ModelParamDescription;
    std::string URL;
    std::string LoaderVersion;
    Variant ModelParamValue;

    // Its state
    std::int32_t FLastFMRecordType{};
    std::int32_t PreviousECRMode{};
    std::int32_t PrinterHeadTemperature{};
    std::int32_t UpdateKeysResultCode{};
    std::int32_t UpdateKeysStatus{};
    std::int32_t OperatorNumber{};
    std::int32_t ECRAdvancedMode{};
    std::int32_t EKLZResultCode{};
    std::int32_t Address{};
    std::int32_t Poll1{};
    std::int32_t Poll2{};
    std::int32_t LastPrintResult{};
    std::uint16_t QuantityOfOperations{};
    std::uint8_t FMResultCode{};
    bool FIsBlockedByWrongTaxPassword{};
    bool PresenterIn{};
    bool PresenterOut{};
    bool IsCheckClosed{};
    bool IsCheckMadeOut{};
    double FECRTime{};
    double FECRDate{};

    // Settings tables
    std::int32_t RowNumber{1};
    std::int32_t TableNumber{1};
    std::int32_t FieldNumber{1};
    std::int32_t FieldSize{};
    std::int32_t MAXValueOfField{};
    std::int32_t MINValueOfField{};
    bool FieldType{};
    std::string ValueOfFieldString;
    std::string TableName;
    std::string FieldName;

    // Service
    std::int32_t CheckSum{};
    std::int32_t DataOffset{};
    std::int32_t RequestType{};
    std::int32_t ReadTimeout{};
    std::int32_t RunningPeriod{1};
    std::int32_t TestNumber{};
    std::int32_t OperationType{};
    std::int32_t ReadByte{};
    std::int32_t WrittenByte{};
    std::int32_t DataLength{};
    std::int32_t PingTime{};
    std::int32_t PingResult{};
    std::int32_t FileType{};
    std::int32_t FreeMemorySize{};
    std::uint16_t DataBlockNumber{};
    std::string FontHashHex;
    std::string BlockData;
    Bytes LineData;
    Bytes DataBlock;
    Bytes TransferBytes;

    // Time
    bool CorrectDateTimeOnOpenSession{};
    double Date2{};
    double Time2{};

    // Receipts
    std::int32_t MeasureUnit{};
    std::int32_t Tax1{};
    std::int32_t Tax2{};
    std::int32_t Tax3{};
    std::int32_t Tax4{};
    std::int32_t Department{};
    std::int32_t CheckType{};
    std::int32_t DrawerNumber{};
    std::int32_t InfoType{};
    std::int32_t PrintingAlignment{};
    std::int32_t ExciseCode{};
    std::int32_t TaxType{};
    std::int32_t RoundingSumm{};
    std::int32_t PaymentTypeSign{};
    std::int32_t PaymentItemSign{};
    std::int32_t CorrectionType{};
    std::int32_t CalculationSign{};
    std::int32_t ItemNameLength{};
    std::int32_t WareCode{};
    bool DivisionalQuantity{};
    bool UseWareCode{};
    bool IsClearUnfiscalInfo{};
    bool TaxValueEnabled{};
    bool TaxValue1Enabled{};
    bool TaxValue2Enabled{};
    bool TaxValue3Enabled{};
    bool TaxValue4Enabled{};
    bool TaxValue5Enabled{};
    bool TaxValue6Enabled{};
    bool Summ1Enabled{};
    bool UseTaxDiscountBel{};
    Currency Summ1{};
    Currency Summ2{};
    Currency Summ3{};
    Currency Summ4{};
    Currency Change{};
    Currency CheckResult{};
    Currency RegBuyRec{};
    Currency RegBuyReturnRec{};
    Currency RegBuyReturnSession{};
    Currency RegBuySession{};
    Currency RegSaleRec{};
    Currency RegSaleReturnRec{};
    Currency RegSaleReturnSession{};
    Currency RegSaleSession{};
    Currency Discount1{};
    Currency Discount2{};
    Currency Discount3{};
    Currency Discount4{};
    Currency Price{};
    double Quantity{};
    double DiscountOnCheck{};
    std::string BarCode{"0"};
    std::string Numerator;
    std::string Denominator;

    // Shifts, reports and registers
    std::int32_t RegisterNumber{};
    std::int32_t DocumentNumber{};
    std::int32_t FirstSessionNumber{1};
    std::int32_t FreeRegistration{};
    std::int32_t LastSessionNumber{1};
    std::int32_t RegistrationNumber{};
    std::uint32_t NewPasswordTI{};
    std::uint16_t FContentsOfOperationRegister{};
    std::uint16_t RecordCount{};
    std::uint16_t SessionNumber{};
    std::uint8_t CheckingType{};
    bool ReportType{true};
    bool TypeOfSumOfEntriesFM{true};
    Currency ContentsOfCashRegister{};

    // Printing
    std::int32_t FeedLineCount{};
    std::int32_t FontType{};
    std::int32_t LineNumber{};
    std::int32_t StringQuantity{12};
    bool FeedAfterCut{};
    bool CutType{};
    bool UseJournalRibbon{true};
    bool UseReceiptRibbon{true};
    bool UseSlipDocument{};
    bool CarryStrings{};
    bool DelayedPrint{};
    bool UseSlipCheck{};
    bool WrapStrings{true};
    std::string StringForPrinting;
    std::string DocumentName;

    // Pictures and barcodes
    std::int32_t FirstLineNumber{1};
    std::int32_t LastLineNumber{1};
    std::int32_t HRIPosition{};
    std::int32_t HorizScale{};
    std::int32_t VertScale{};
    std::int32_t BarcodeFirstLine{};
    std::int32_t LineLength{};
    std::int32_t GraphBufferType{};
    std::int32_t SymbolCode{};
    std::int32_t SymbolWidth{};
    std::int32_t SymbolHeight{};
    std::int32_t SymbolicType{};

    // Fiscal storage
    std::int32_t FirstDocumentNumber{};
    std::int32_t LastDocumentNumber{};
    std::int32_t FNCurrentDocument{};
    std::int32_t FNDocumentData{};
    std::int32_t FNLifeState{};
    std::int32_t FNSessionState{};
    std::int32_t FNWarningFlags{};
    std::int32_t FNSoftType{};
    std::int32_t FiscalSign{};
    std::int32_t WorkMode{};
    std::int32_t DocumentType{};
    std::int32_t OFDPollPeriod{};
    std::int32_t OFDPort{};
    std::int32_t ReceiptNumber{};
    std::int32_t DocumentCount{};
    std::int32_t InfoExchangeStatus{};
    std::int32_t MessageState{};
    std::int32_t MessageCount{};
    std::int32_t ReportTypeInt{};
    std::int32_t RegistrationReasonCode{};
    std::int32_t OFDReadTimeout{};
    std::int32_t RequestDocumentType{};
    std::int32_t WorkModeEx{};
    std::int32_t RegistrationReasonCodeEx{};
    std::int32_t FN5YearResource{};
    std::int32_t FN30DayResource{};
    std::int32_t MessageNumber{};
    std::int32_t FNArchiveType{};
    std::int32_t DocumentSize{};
    std::int32_t FNOSUSupportStatus{};
    bool OFDTicketReceived{};
    bool ShowTagNumber{};
    bool AutoEoD{};
    Shared<bool> OFDExchangeSuspended;
    Shared<bool> AutoOFDExchange{true};
    Shared<std::int16_t> OFDEnabled;
    std::string DeclarativeInput;
    std::string DeclarativeOutput;
    std::string FNImplementation;
    std::string FNSoftVersion;
    std::string KKTRegistrationNumber;
    std::string OFDServer;
    std::string INNOFD;
    Bytes DocumentData;

    // Tags
    std::int32_t TagNumber{};
    std::int32_t TagType{};
    std::int32_t TagValueInt{};
    std::int32_t TagValueLength{};
    std::int32_t TagID{};
    bool FTagValueVLNIsBad{};
    Currency TagValueFVLN{};
    double TagValueDateTime{};
    double TagValueFVLND{};
    std::string UserAttributeName;
    std::string UserAttributeValue;
    std::string CustomerEmail;
    std::string TagValueStr;
    std::string TagDescription;
    std::string EmailAddress;
    std::string FTagValueVLN;
    Bytes TLVData;
    Bytes FUsedTLVData;  // the same, when it was last sent or answered
    Bytes TagValueBin;

    // Marked goods
    std::int32_t MarkingType2{};
    std::int32_t NotificationCount{};
    std::int32_t NotificationNumber{};
    std::int32_t NotificationSize{};
    std::int32_t MarkingType{};
    std::int32_t ItemStatus{};
    std::int32_t CheckItemMode{};
    std::int32_t CheckItemLocalResult{};
    std::int32_t KMServerCheckingStatus{};
    std::int32_t KMServerErrorCode{};
    std::int32_t ItemSaleServerAllowed{};
    std::int32_t ProcessingCode{};
    std::int32_t MarkingTypeEx{};
    std::int32_t MCCheckStatus{};
    std::int32_t MCNotificationStatus{};
    std::int32_t MCCommandFlags{};
    std::int32_t MCCheckResultSavedCount{};
    std::int32_t MCRealizationCount{};
    std::int32_t MCStorageSize{};
    std::int32_t CheckItemLocalError{};
    bool MCCheckWithOSU{};
    bool MCOSUSign{};
    bool MarkingOnly{};
    std::string Token;
    std::string GTIN;

    // Payments and the devices around the register
    std::int32_t BanknoteType{};
    std::int32_t BanknoteCount{};
    std::int32_t CashAcceptorPollingMode{};
    std::int32_t OPBarcodeInputType{};
    std::int32_t OPRequisiteNumber{};
    std::int32_t OPSystem{};
    std::int32_t OPTransactionStatus{};
    std::int32_t OPTransactionType{};
    std::int32_t BrisvanErrorCode{};
    std::int32_t BrisvanPayStatus{};
    std::int32_t BrisvanProcessingID{1};
    std::int32_t QRDisplayPortNumber{1};
    std::int32_t MCScannerComNumber{1};
    std::int32_t MCScannerDeviceType{};
    std::int32_t MCScannerFirmwareVersion{};
    std::int32_t MCScannerHardwareVersion{};
    bool CloudCashdeskEnabled{};
    bool MCScannerAutoSendMCStatus{};
    std::int16_t BrisvanIsStatusFinal{};
    std::int16_t BrisvanUseQRDisplay{};
    std::string OPIdPayment;
    std::string OPRequisiteValue;
    std::string MCScannerStatusHex;
    std::string MCScannerKeyHex;
    std::string BrisvanCashRegisterCode;
    std::string BrisvanClientPaymentID;
    std::string BrisvanErrorMessage;
    std::string BrisvanParamName;
    std::string BrisvanProcessingPaymentID;
    std::string BrisvanProcessingResponse;
    std::string BrisvanServerPaymentID;
    std::string QRDisplayText;
    std::string BrisvanKDevice;
    std::string BrisvanServerURL;
    std::string BrisvanParamValue;
    std::string MCScannerDeviceName;
    std::array<std::int32_t, 24> Banknotes{};  // by their type

    // Copies of what was printed
    std::int32_t DBDocType{};
    std::string DBFilePath;

    // Firmware updates
    std::int32_t FWUpdateFFDParams{2};
    std::int32_t FWUpdateFFDWaitInterval{3};
    std::int32_t FWUpdDelayAfterReboot{};
    std::int32_t FWUpdDelayBeforeSearch{};
    std::int32_t FWUpdDelayBeforeWrite{};
    std::int32_t FWUpdWriteTimeout{};
    std::int32_t FWUpdateSearchTimeout{};
    std::int32_t UpdateFirmwareMethod{};
    bool FWUpdateSaveCashCounter{};
    bool FWUpdPrintStatus{};
    bool UpdateFirmwareSuspended{};

    // Slips: where each part stands
    std::int32_t EjectDirection{};
    std::int32_t OperationBlockFirstString{};
    std::int32_t SlipDocumentLength{};
    std::int32_t SlipDocumentWidth{};
    std::int32_t SlipEqualStringIntervals{};
    std::int32_t StringNumber{};
    std::uint8_t ChangeFont{};
    std::uint8_t ChangeOffset{};
    std::uint8_t ChangeStringNumber{};
    std::uint8_t ChangeSumFont{};
    std::uint8_t ChangeSumOffset{};
    std::uint8_t ChangeSymbolNumber{};
    std::uint8_t ClicheFont{};
    std::uint8_t ClicheOffset{};
    std::uint8_t ClicheStringNumber{};
    std::uint8_t CopyOffset1{};
    std::uint8_t CopyOffset2{};
    std::uint8_t CopyOffset3{};
    std::uint8_t CopyOffset4{};
    std::uint8_t CopyOffset5{};
    std::uint8_t CopyType{};
    std::uint8_t DepartmentFont{};
    std::uint8_t DepartmentOffset{};
    std::uint8_t DepartmentStringNumber{};
    std::uint8_t DepartmentSymbolNumber{};
    std::uint8_t DiscountOnCheckFont{};
    std::uint8_t DiscountOnCheckOffset{};
    std::uint8_t DiscountOnCheckStringNumber{};
    std::uint8_t DiscountOnCheckSumFont{};
    std::uint8_t DiscountOnCheckSumOffset{};
    std::uint8_t DiscountOnCheckSumSymbolNumber{};
    std::uint8_t DiscountOnCheckSymbolNumber{};
    std::uint8_t EKLZFont{};
    std::uint8_t EKLZOffset{};
    std::uint8_t EKLZStringNumber{};
    std::uint8_t FMOffset{};
    std::uint8_t FMStringNumber{};
    std::uint8_t HeaderFont{};
    std::uint8_t HeaderOffset{};
    std::uint8_t HeaderStringNumber{};
    std::uint8_t KPKFont{};
    std::uint8_t KPKOffset{};
    std::uint8_t MultiplicationFont{};
    std::uint8_t NumberOfCopies{};
    std::uint8_t OperationNameFont{};
    std::uint8_t OperationNameOffset{};
    std::uint8_t OperationNameStringNumber{};
    std::uint8_t PriceFont{};
    std::uint8_t PriceSymbolNumber{};
    std::uint8_t QuantityFont{};
    std::uint8_t QuantityFormat{};
    std::uint8_t QuantityOffset{};
    std::uint8_t QuantityStringNumber{};
    std::uint8_t QuantitySymbolNumber{};
    std::uint8_t StringQuantityInOperation{};
    std::uint8_t SubTotalFont{};
    std::uint8_t SubTotalOffset{};
    std::uint8_t SubTotalStringNumber{};
    std::uint8_t SubTotalSumFont{};
    std::uint8_t SubTotalSumOffset{};
    std::uint8_t SubTotalSymbolNumber{};
    std::uint8_t Summ1Font{};
    std::uint8_t Summ1NameFont{};
    std::uint8_t Summ1NameOffset{};
    std::uint8_t Summ1Offset{};
    std::uint8_t Summ1StringNumber{};
    std::uint8_t Summ1SymbolNumber{};
    std::uint8_t Summ2Font{};
    std::uint8_t Summ2NameFont{};
    std::uint8_t Summ2NameOffset{};
    std::uint8_t Summ2Offset{};
    std::uint8_t Summ2StringNumber{};
    std::uint8_t Summ2SymbolNumber{};
    std::uint8_t Summ3Font{};
    std::uint8_t Summ3NameFont{};
    std::uint8_t Summ3NameOffset{};
    std::uint8_t Summ3Offset{};
    std::uint8_t Summ3StringNumber{};
    std::uint8_t Summ3SymbolNumber{};
    std::uint8_t Summ4Font{};
    std::uint8_t Summ4NameFont{};
    std::uint8_t Summ4NameOffset{};
    std::uint8_t Summ4Offset{};
    std::uint8_t Summ4StringNumber{};
    std::uint8_t Summ4SymbolNumber{};
    std::uint8_t SummFont{};
    std::uint8_t SummOffset{};
    std::uint8_t SummStringNumber{};
    std::uint8_t SummSymbolNumber{};
    std::uint8_t Tax1NameFont{};
    std::uint8_t Tax1NameOffset{};
    std::uint8_t Tax1NameSymbolNumber{};
    std::uint8_t Tax1RateFont{};
    std::uint8_t Tax1RateOffset{};
    std::uint8_t Tax1RateSymbolNumber{};
    std::uint8_t Tax1SumFont{};
    std::uint8_t Tax1SumOffset{};
    std::uint8_t Tax1SumStringNumber{};
    std::uint8_t Tax1SumSymbolNumber{};
    std::uint8_t Tax1TurnOverFont{};
    std::uint8_t Tax1TurnOverOffset{};
    std::uint8_t Tax1TurnOverStringNumber{};
    std::uint8_t Tax1TurnOverSymbolNumber{};
    std::uint8_t Tax2NameFont{};
    std::uint8_t Tax2NameOffset{};
    std::uint8_t Tax2NameSymbolNumber{};
    std::uint8_t Tax2RateFont{};
    std::uint8_t Tax2RateOffset{};
    std::uint8_t Tax2RateSymbolNumber{};
    std::uint8_t Tax2SumFont{};
    std::uint8_t Tax2SumOffset{};
    std::uint8_t Tax2SumStringNumber{};
    std::uint8_t Tax2SumSymbolNumber{};
    std::uint8_t Tax2TurnOverFont{};
    std::uint8_t Tax2TurnOverOffset{};
    std::uint8_t Tax2TurnOverStringNumber{};
    std::uint8_t Tax2TurnOverSymbolNumber{};
    std::uint8_t Tax3NameFont{};
    std::uint8_t Tax3NameOffset{};
    std::uint8_t Tax3NameSymbolNumber{};
    std::uint8_t Tax3RateFont{};
    std::uint8_t Tax3RateOffset{};
    std::uint8_t Tax3RateSymbolNumber{};
    std::uint8_t Tax3SumFont{};
    std::uint8_t Tax3SumOffset{};
    std::uint8_t Tax3SumStringNumber{};
    std::uint8_t Tax3SumSymbolNumber{};
    std::uint8_t Tax3TurnOverFont{};
    std::uint8_t Tax3TurnOverOffset{};
    std::uint8_t Tax3TurnOverStringNumber{};
    std::uint8_t Tax3TurnOverSymbolNumber{};
    std::uint8_t Tax4NameFont{};
    std::uint8_t Tax4NameOffset{};
    std::uint8_t Tax4NameSymbolNumber{};
    std::uint8_t Tax4RateFont{};
    std::uint8_t Tax4RateOffset{};
    std::uint8_t Tax4RateSymbolNumber{};
    std::uint8_t Tax4SumFont{};
    std::uint8_t Tax4SumOffset{};
    std::uint8_t Tax4SumStringNumber{};
    std::uint8_t Tax4SumSymbolNumber{};
    std::uint8_t Tax4TurnOverFont{};
    std::uint8_t Tax4TurnOverOffset{};
    std::uint8_t Tax4TurnOverStringNumber{};
    std::uint8_t Tax4TurnOverSymbolNumber{};
    std::uint8_t TextFont{};
    std::uint8_t TextOffset{};
    std::uint8_t TextStringNumber{};
    std::uint8_t TextSymbolNumber{};
    std::uint8_t TotalFont{};
    std::uint8_t TotalOffset{};
    std::uint8_t TotalStringNumber{};
    std::uint8_t TotalSumFont{};
    std::uint8_t TotalSumOffset{};
    std::uint8_t TotalSymbolNumber{};

    // Older registers' control tape
    std::int32_t CustomerCode{};
    std::int32_t ActivizationStatus{};
    std::int32_t MFPStatus{};
    std::int32_t KPKValue{};
    std::int32_t ActivizationControlByte{};
    std::int32_t PrepareActivizationRemainCount{};
    std::int32_t KPKNumber{};
    std::int32_t SKNOStatus{};
    std::int32_t SKNOError{};
    std::uint8_t FLastKPKDay{1};
    std::uint8_t FLastKPKHour{};
    std::uint8_t FLastKPKMin{};
    std::uint8_t FLastKPKMonth{10};
    std::uint8_t FLastKPKYear{1};
    std::string MFPNumber;
    std::string KPKStr;
    std::string SKNOIdentifier;

    // Fuel dispensers
    std::int32_t CurrentDozeInMilliliters{};
    std::int32_t AccType{};
    std::int32_t DozeInMilliliters{};
    std::int32_t EmergencyStopCode{};
    std::int32_t MaxRecoverCount{};
    std::int32_t OperationCode{};
    std::int32_t RKNumber{};
    std::int32_t SlowingInMilliliters{};
    std::int32_t StatusRK{};
    std::int32_t TRKNumber{};
    bool Motor{};
    bool Pistol{};
    bool RecoverError165{};
    bool SlowingValve{};
    std::int16_t RoughValve{};
    Currency CurrentDozeInMoney{};
    Currency DozeInMoney{};
    std::string EmergencyStopCodeDescription;
    std::string StatusRKDescription;
};

// What the register last told the host of its state and its fonts. It stays when a saved state
// comes back, and what the driver asks on its own account leaves it alone.
struct HeardState {
    Bytes FRxData;  // its last answer

    std::int32_t PortNumber{};
    std::uint16_t FPrintWidth{};
    std::uint8_t FFontCount{};
    std::uint8_t FCharHeight{};
    std::uint8_t FCharWidth{};

    std::int32_t FECRMode{};
    std::uint32_t FIBMDocumentNumber{};
    std::uint16_t FECRFlags{};
    std::uint16_t FFreeRecordInFM{};
    std::uint16_t FWaitPrintingTime{};
    std::uint16_t FIBMLastBuyReceiptNumber{};
    std::uint16_t FIBMLastSaleReceiptNumber{};
    std::uint16_t FIBMLastReturnBuyReceiptNumber{};
    std::uint16_t FIBMLastReturnSaleReceiptNumber{};
    std::uint8_t FECRMode8Status{};
    std::uint8_t FFMFlags{};
    std::uint8_t FEKLZFlags{};
    std::uint8_t FIBMFlags{};
    std::uint8_t FPrinterStatus{};
    std::uint8_t FIBMStatusByte1{};
    std::uint8_t FIBMStatusByte2{};
    std::uint8_t FIBMStatusByte3{};
    std::uint8_t FIBMStatusByte4{};
    std::uint8_t FIBMStatusByte5{};
    std::uint8_t FIBMStatusByte6{};
    std::uint8_t FIBMStatusByte7{};
    std::uint8_t FIBMStatusByte8{};
    std::uint8_t FFMFlagsEx{};
    std::uint8_t FFMMode{};
    std::uint8_t FXState{};
    std::uint8_t FullECRMode{};
    bool FEKLZIsPresent{};
    bool FFM1IsPresent{};
    bool FFM2IsPresent{};
    bool FFMOverflow{};
    bool FIsBatteryLow{};
    bool FIsDrawerOpen{};
    bool FIsEKLZOverflow{};
    bool FIsFM24HoursOver{};
    bool FIsFMSessionOpen{};
    bool FIsLastFMRecordCorrupted{};
    bool FIsPrinterLeftSensorFailure{};
    bool FIsPrinterRightSensorFailure{};
    bool FJournalRibbonIsPresent{};
    bool FJournalRibbonLever{};
    bool FJournalRibbonOpticalSensor{};
    bool FLidPositionSensor{};
    bool FIsASPDMode{};
    bool FIsCorruptedFMRecords{};
    bool FISCorruptedFiscalizationInfo{};
    bool FReceiptRibbonIsPresent{};
    bool FReceiptRibbonLever{};
    bool FReceiptRibbonOpticalSensor{};
    bool FSlipDocumentIsMoving{};
    bool FSlipDocumentIsPresent{};
    double FBatteryVoltage{};
    double FPowerSourceVoltage{};
    TECRDateTime FIBMSessionDate{};
};

// Nothing puts these back. Most hold for the register or the driver itself, where going back would
// be wrong.
struct KeptState {
    KeptState();
    KeptState(const KeptState&);
    KeptState& operator=(const KeptState&);
    ~KeptState();

    // The call: who asks, how it ended, what went over the line
    std::int32_t ErrorCode{};
    std::string MethodName;
    std::string PropertyName;

    // Connection and settings
    std::int32_t FCurrentProtocolType{};
    std::int32_t DisconnectOnIdleTimeout{};
    std::int32_t FCommandCode{};
    std::int32_t WaitForPrintingDelay{};
    std::uint32_t StatusCommand{};
    std::int32_t FCommandDefTimeout{};
    std::int32_t ParamsPageIndex{};
    std::uint32_t FDriverMajorVersion{};
    std::uint32_t FDriverMinorVersion{};
    std::uint32_t FDriverRelease{};
    std::uint32_t FDriverBuild{};
    std::uint32_t CodePage{};
    std::uint32_t ConnectionTimeout{};
    bool FCheckEJConnStatus{};
    bool DisconnectOnIdle{};
    bool ShowProgress{};
    bool TranslationEnabled{};
    std::string FDriverVersion;
    std::string FCommandName;
    Shared<bool> FConnected;
    Shared<std::int32_t> FCommandTimeout;

    // What the register is
    std::int32_t FUModel{};
    std::int32_t FLogicalNumber{1};
    std::int32_t ModelParamIndex{};
    std::int32_t FModel{};
    std::uint16_t FFMBuild{};
    std::uint8_t UCodePage{};
    std::uint8_t UMajorProtocolVersion{};
    std::uint8_t UMajorType{};
    std::uint8_t UMinorProtocolVersion{};
    std::uint8_t UMinorType{};
    bool FQuantityPointPosition{};
    double FFMSoftDate{};
    double FECRSoftDate{};
    std::string FFMSoftVersion{"0.0"};
    std::string FECRSoftVersion{"0.0"};
    std::string UDescription;
    TECRDate ECRSoftDateInt{};

    // Settings tables
    std::string FileName;

    // Service
    std::int32_t BlockNumber{};
    std::int32_t BinaryConversion{};
    std::int32_t SwapBytesMode{};
    std::string BlockDataHex;

    // Time
    std::int32_t FTimeZone{};
    std::int32_t FAutoSetTimeZone{};

    // Receipts
    std::int32_t TextBlockNumber{};
    bool SaleError{};
    bool MobilePayEnabled{};
    bool AutoOpenSession{};
    Currency Summ5{};
    Currency Summ6{};
    Currency Summ7{};
    Currency Summ8{};
    Currency Summ9{};
    Currency Summ10{};
    Currency Summ11{};
    Currency Summ12{};
    Currency Summ13{};
    Currency Summ14{};
    Currency Summ15{};
    Currency Summ16{};
    Currency Summ17{};
    Currency Summ18{};
    Currency TaxValue{};
    Currency DiscountValue{};
    Currency ChargeValue{};
    Currency TaxValue1{};
    Currency TaxValue2{};
    Currency TaxValue3{};
    Currency TaxValue4{};
    Currency TaxValue5{};
    Currency TaxValue6{};
    Currency TaxValue7{};
    Currency TaxValue8{};
    Currency TaxValue9{};
    Currency TaxValue10{};
    Currency TaxValue11{};
    Currency TaxValue12{};
    std::string TextBlock;
    std::string DiscountName;

    // Shifts, reports and registers
    std::int32_t FTypeOfLastEntryFMEx{1};
    std::uint8_t FFirstSessionDay{1};
    std::uint8_t FFirstSessionMonth{10};
    std::uint8_t FFirstSessionYear{1};
    std::uint8_t FLastSessionDay{1};
    std::uint8_t FLastSessionMonth{10};
    std::uint8_t FLastSessionYear{10};
    bool FTypeOfLastEntryFM{true};
    bool PrintJournalBeforeZReport{};
    Bytes KSAInfo;

    // Printing
    std::int32_t PrintBufferFormat{};
    std::int32_t FinishDocumentMode{};
    std::int32_t ReceiptOutputType{};
    std::int32_t AttributeNumber{};
    std::uint16_t FPrintBufferLineNumber{};
    std::string AttributeValue;

    // Pictures and barcodes
    std::int32_t BarWidth{2};
    std::int32_t PrintBarcodeText{};
    std::int32_t BlockType{};
    std::int32_t BarcodeDataLength{};
    std::int32_t BarcodeParameter1{};
    std::int32_t BarcodeParameter2{};
    std::int32_t BarcodeParameter3{};
    std::int32_t BarcodeParameter4{};
    std::int32_t BarcodeParameter5{};
    std::int32_t BarcodeStartBlockNumber{};
    std::uint32_t BarcodeAlignment{};
    std::uint8_t BarcodeType{};
    bool LineSwapBytes{};
    bool CenterImage{true};

    // Fiscal storage
    Bytes FiscalSignOFD;

    // Marked goods
    std::int32_t FNMarkingFillPercentage{};
    bool CrptCheck{};
    std::string CrptCdnListUrl;
    std::string CrptExchangeCaCertPath;
    std::string CrptToken;
    std::string FEncryptData;
    std::string FEncryptedData;
    std::string FDecryptData;
    std::string FDecryptedData;

    // Payments and the devices around the register
    std::int32_t PayDepartment{};
    std::int32_t RealPayDepartment{};
    std::int32_t CardPayType{};
    std::int32_t CashControlPassword{};
    bool CardPayEnabled{};

    // Copies of what was printed
    std::int32_t JournalRowNumber{};
    bool JournalEnabled{};
    std::string JournalRow;

    // Firmware updates
    bool FWUpdateSaveTables{true};

    // Slips: where each part stands
    std::int32_t FSlipStringInterval{24};
    std::int32_t IntervalValue{24};
    std::int32_t IntervalNumber{1};
    std::array<std::uint8_t, 199> Intervals{};

    // Older registers' control tape
    std::int32_t PermitActivizationCode{};
    std::int32_t AnswerCode{};
    std::uint32_t FLastKPKNumber{};
    std::uint8_t TransmitStatus{};
    std::int64_t TransmitQueueSize{};
    std::int64_t TransmitSessionNumber{};
    std::int64_t TransmitDocumentNumber{};
    Currency FLastKPKDocumentResult{};
    std::string FEKLZNumber;
    std::string FEKLZVersion;
    Bytes EKLZData;
};

struct TDriverState : CopiedState, HeardState, KeptState {
    void Assign(const TDriverState& source) { static_cast<CopiedState&>(*this) = source; }

    // Commands go out with FPassw: FPassword may show one that the register has told.
    void Set_Password(std::int32_t value) { FPassword = FPassw = value; }
    void Set_SlipStringInterval(std::int32_t value) {
        FSlipStringInterval = value;
        Intervals.fill(static_cast<std::uint8_t>(value));
    }
    // Hosts find 16 bits of it; commands check the whole number, or another ware would be sold.
    std::uint16_t ShownWareCode() const { return static_cast<std::uint16_t>(WareCode); }
    std::int32_t IBMSessionDay() const { return FIBMSessionDate.Day; }
    std::int32_t IBMSessionMonth() const { return FIBMSessionDate.Month; }
    std::int32_t IBMSessionYear() const { return FIBMSessionDate.Year; }
    std::int32_t IBMSessionHour() const { return FIBMSessionDate.Hour; }
    std::int32_t IBMSessionMin() const { return FIBMSessionDate.Min; }
    std::int32_t IBMSessionSec() const { return FIBMSessionDate.Sec; }
};

}  // namespace talvex
