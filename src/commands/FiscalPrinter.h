// The driver object: what all register commands build on, above all the road that each of them
// takes to the register. One belongs to each automation object.
//
// A command method returns the result code, which also stands in ResultCode with its text. Whoever
// calls a public member holds the call lock; the send lock inside it guards the link, for
// background threads that send as well.
#pragma once

#include <atomic>
#include <chrono>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "commands/Answer.h"
#include "commands/BridgeEvents.h"
#include "commands/Command.h"
#include "commands/CommandCatalogue.h"
#include "commands/DriverState.h"
#include "commands/IdleTimer.h"
#include "commands/KnownRegister.h"
#include "commands/Plugin.h"
#include "commands/authorization/AuthKeys.h"
#include "commands/firmware/IFirmwareUpdate.h"
#include "commands/sales/ReceiptWatch.h"
#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/PrinterModels.h"
#include "foundation/Translation.h"
#include "link/ConnectionParams.h"
#include "link/Interfaces.h"
#include "link/LogicDevices.h"
#include "platform/FairLock.h"
#include "platform/FunctionRef.h"

namespace talvex {

// What became of a receipt. Corrected: one command has made a whole correction receipt.
enum class ReceiptEnd { Closed, Corrected, Cancelled };

namespace documents {
class Archive;
}
namespace marking {
struct State;
}
namespace storage {
struct BegunTag;
}
class FormatChange;
class OperatorExchange;

// What the register has told of one of its ports. The host finds it in its own link settings and
// may send it back, until it sets them itself; the link never works with it.
struct PortAnswer {
    std::optional<int> BaudRate, Timeout, TCPPort;
};

class TFiscalPrinter : public TDriverState {
  public:
    TFiscalPrinter();
    ~TFiscalPrinter();

    FairLock& CallLock() { return callLock_; }
    TConnectionParams& ConnectionParams() { return connectionParams_; }
    TLogicDevices& Devices() { return devices_; }
    TPrinterCommands& Catalogue() { return catalogue_; }
    const TPrinterModels& Models() const { return models_; }
    TDriverPlugins& Plugins() { return plugins_; }
    const ReceiptWatch& Receipts() const { return receipts_; }
    documents::Archive& Archive() { return *archive_; }
    OperatorExchange& Exchange() { return *operatorExchange_; }
    IFirmwareUpdate* FirmwareUpdate() { return firmwareUpdate_.get(); }
    void SetFirmwareUpdate(std::unique_ptr<IFirmwareUpdate> update) {
        firmwareUpdate_ = std::move(update);
    }
    IBridgeEvents* BridgeEvents() { return bridgeEvents_; }
    void SetBridgeEvents(IBridgeEvents* events) { bridgeEvents_ = events; }
    // Does nothing for a register that nobody watches. What the event throws is logged.
    void tellBridge(FunctionRef<void(IBridgeEvents&, const std::string& serialNumber)> event);
    marking::State& Marking() { return *marking_; }
    storage::BegunTag& HostTag() { return *hostTag_; }
    FormatChange& ChangeOfFormat() { return *formatChange_; }
    const TLogger& Log() const { return logger_; }
    std::string_view nameOfProperty(const void* field) const;

    // For background threads: work between two calls of the host, with both locks in the order in
    // which the host takes them. False, and nothing done, when the host's call outlasts the
    // patience or a stop is requested.
    bool betweenCalls(FunctionRef<void()> work, std::stop_token stop = {},
                      std::chrono::milliseconds patience = std::chrono::hours(1));

    // For what the driver does on its own account: one command and the payload of its answer. They
    // raise what fails, change neither the host's properties nor its results, and no plug-in hears
    // of them. A question is put again for so long while the line is lost or the printer busy.
    Bytes Execute(const Command& command, std::chrono::milliseconds most = std::chrono::hours(1));
    Bytes Ask(const Command& question, std::chrono::milliseconds patience);

    // What several plug-ins ask within one round of hooks is sent once.
    void inOneRound(FunctionRef<void()> hooks);

    // For the families of commands, which are functions over this object: a command in the host's
    // name. It sets the result, and its answer fills the properties.
    Command Cmd(std::uint16_t code) { return {*this, code}; }
    int Send(const Command& command);
    template <std::uint16_t code>
    int WithPassword() {  // the command that has nothing else
        return Send(Cmd(code).Password());
    }
    // What makes a document or prints an item. The register refuses it while it still prints what
    // came before, and has done nothing then: it is waited for, and the command sent again.
    int whenPrinted(const Command& command);
    template <std::uint16_t code>
    int PrintWithPassword() {
        return whenPrinted(Cmd(code).Password());
    }
    int whenPrinted(FunctionRef<int()> command);  // the same for one that takes more than sending
    int SendAuth(const Command& command);         // and for a fiscal document, with its proof
    // The same for what needs an open shift. One that can't be sent opens none.
    int sendInSession(const Command& command, bool isAuthorized = false);
    int LoadBarcodeData(int blockType, ByteView data);      // into the register's buffer
    int sendLoaded(ByteView data, const Command& command);  // a command that takes it from there
    // What belongs to an item has failed: the text begins by saying that the item itself is sold.
    int failBehindItem(int code);
    // For what is no command of the register. What the work throws becomes the result.
    int onDriver(FunctionRef<void(IPrinterDriver&)> work);

    // Results and state
    int ClearResult();
    int setResult(int code, std::string_view text);
    int guarded(FunctionRef<void()> work);  // what the work throws becomes the result
    int HandleException(const std::exception& error);
    int NotSupported();
    // For members that older hosts still use and that mean nothing here. The last result stays.
    template <class Value>
    Value Nothing() const {
        return {};
    }
    template <class Value>
    void Ignore(Value) {}
    int InvalidParam(std::string_view name);
    void Check(int code) const;  // raises what the last command left
    int SaveState();
    int RestoreState();
    // Whatever the work sends or sets, the host finds its properties (but for KeptState), the last
    // result and what SaveState has saved as they were.
    void keepHostValues(FunctionRef<void()> work);

    // Connection
    int Connect();
    int Connect2();
    int WaitConnection();
    int CheckConnection();
    int Disconnect();
    int ServerConnect();
    int ServerDisconnect();
    bool GetConnected();
    bool GetPortLocked();
    void SetConnected(bool value);
    bool Get_ServerConnected() const { return connection_ != nullptr; }
    // The link settings have come to lead to another register than the one that was reached.
    bool isSetElsewhere() const {
        return connection_ && !reachedAt_.empty() && reachedAt_ != addressAsSet();
    }
    std::string GetServerVersion();
    void RestartIdleTime();

    // The last exchange, as register protocols are usually written down.
    std::string GetECRInput() const;
    std::string GetECROutput() const;

    // Link settings
    void SetBaudRate(int value) { connectionParams_.BaudRate = value, Port.BaudRate.reset(); }
    int ShownBaudRate() const {
        return Port.BaudRate ? *Port.BaudRate : connectionParams_.GetBaudRate();
    }
    int ShownTimeout() const { return Port.Timeout.value_or(connectionParams_.Timeout); }
    void SetTimeout(int value) { connectionParams_.Timeout = value, Port.Timeout.reset(); }
    int ShownTCPPort() const { return Port.TCPPort.value_or(connectionParams_.TCPPort); }
    void SetTCPPort(int value) { connectionParams_.TCPPort = value, Port.TCPPort.reset(); }

    // Settings
    int GetSaveSettingsType() const;
    void SetSaveSettingsType(int value);
    int LoadParams();
    int SaveParams();
    int ReadParams();
    int ReadRegistryParam();
    int WriteRegistryParam();
    int PluginsUpdateSettings();

    // What the register says of itself
    int GetShortECRStatus();
    int GetECRStatus();
    int GetDeviceMetrics();
    int ReadSerialNumber();
    int ReadErrorDescription();
    int SendLongData();
    bool GetCapGetShortECRStatus() const { return IsProtocolAtLeast(1, 2); }
    bool GetCapOpenCheck() const { return IsProtocolAtLeast(1, 2); }
    bool AsksForErrorText() const { return ownErrorRequest_; }  // ReadErrorDescription is at work
    DATE Get_IBMSessionDateTime() const { return ECRDateTimeToDateTime(FIBMSessionDate); }

    // Text of the register, in the page that the settings name, up to its first zero byte.
    std::string DeviceToStr(ByteView bytes) const;
    Bytes StrToDevice(std::string_view text) const;
    std::string Translate(const std::string& text);

    // What was learnt from the register and holds until Disconnect. Each asks the register when it
    // is not known yet, and raises when it does not answer.
    TPrinterModel& GetPrinterModel();
    KnownRegister& Known() { return known_; }
    TPrinterModel& KnownModel() { return model_; }
    const TPrinterModel& KnownModel() const { return model_; }
    // `number` as a status carries it: models differ in how they write it.
    bool isReplacedBy(std::uint32_t number) const {
        return known_.FGetECRStatus && registerNumber_ != number;
    }
    bool NoteRegister(std::uint32_t number);  // true when it has replaced another
    void NoteSerialNumber(const std::string& value) { SerialNumber = knownSerialNumber_ = value; }
    const std::string& KnownSerialNumber() const { return knownSerialNumber_; }
    int GetModel();
    int GetSummFactor();
    int GetQuantityFactor();
    bool IsProtocolAtLeast(int major, int minor) const;

    std::int64_t ToMoneyUnits(Currency value);
    // All bits set are no sum, which counts as zero.
    Currency FromMoneyUnits(ByteView bytes) const;

    void SetECRFlags(std::uint16_t value);
    void SetECRMode(std::uint8_t value);
    void SetFMFlags(std::uint8_t value);
    void SetFMFlagsEx(std::uint8_t value);
    std::uint8_t GetTapeType() const;

    // Waiting for the register
    int WaitForPrinting();  // these two wait as long as it takes
    int WaitForCheckClose();
    int letPrinterFinish();  // inside other calls, which a hanging printer must not hold up
    int ResetECR();

    // Settings tables of the register
    int ReadTable();
    int ReadTable2();  // without asking for the field's structure
    int ReadTableByte(int table, int row, int field);
    int WriteTable();
    int WriteTable2();
    int GetTableStruct();
    int GetFieldStruct();
    int ReadFieldStruct();  // asks the register only once for each field
    std::int32_t Get_ValueOfFieldInteger() const;
    void Set_ValueOfFieldInteger(std::int32_t value);
    std::int64_t GetValueOfFieldInteger64() const;
    const TFieldStruct* FindCachedField(int table, int field) const;
    void AddCachedFieldStruct(const TFieldStruct& field);
    void ShowFieldStruct(const TFieldStruct& field);  // in the properties

    // For the driver's own use. They raise what fails and leave the host's table properties alone.
    // Tables 18 and 19 are those of the fiscal storage and of the operator, whose numbers depend on
    // the model.
    int CorrectTableNumber(int table);
    std::int64_t ReadTableInt(int table, int row, int field);
    std::string ReadTableStr(int table, int row, int field);
    void WriteTableInt(int table, int row, int field, std::int64_t value);
    void WriteTableStr(int table, int row, int field, const std::string& value);
    int writeCell(int table, int row, int field, const std::string& value);  // returns its result
    TFieldStruct describeField(int table, int field);

    // What the marking-code bridge tells of this register; false when the register did not tell
    // all. The host finds all properties as they were.
    bool FillEcrInfo(TEcrInfo& info);
    bool needsServicePassword() const;  // after a status

    // Authorization
    TAuthKeys& AuthKeys() { return authKeys_; }

    // Receipts
    void UpdateStringForPrinting();  // cuts it to ItemNameLength characters
    int ContinuePrint();
    // Every command that ends a receipt passes its result through here, and so does ReceiptWatch
    // when it finds out that one was closed without an answer. What lasts only as long as a
    // receipt, and whoever wants to know how it ended, has its place in this one function. The
    // document's number is 0 where the register has not told it.
    int endReceipt(ReceiptEnd how, int code, std::uint32_t document = 0);
    // The same for the commands that open one. A remote server hears of both.
    int beginReceipt(int code);

    // Values that the host reads and writes, and that are no part of the state
    PortAnswer Port;
    std::int32_t ModelIndex = 0;  // chosen by the user, counted from 1; 0 asks the register
    std::int32_t ParameterNumber = 0;
    std::string ParameterValue;
    Bytes FLongData;
    bool GetICSEnabled() const { return ICSEnabled_; }
    void SetICSEnabled(bool value);
    std::int32_t ICSPollPeriod = 60;   // s
    std::int32_t ServicePassword = 0;  // for registers that tell the bridge nothing without it
    std::string SbpLogin, SbpPassword, SbpINN;
    std::chrono::milliseconds longestWait = std::chrono::seconds(60);  // in letPrinterFinish
    bool AsksForAllTotals = false;  // FNGetNonClearableSummEx is at work
    bool isReprinting = false;      // a document that plug-ins have already kept or sent

  private:
    // Sending.cpp: the road of a command
    bool updateIsRunning() const { return firmwareUpdate_ && firmwareUpdate_->IsRunning(); }
    int send(const Command& command, bool isAuthorized);
    int checkMoneyUnits(const Command& command);
    int DoSend(const Bytes& command, bool isAuthorized = false);
    int SendCommand(const Bytes& command, bool isAuthorized = false);
    bool wantsErrorText(std::uint16_t code, int result) const;
    void askForErrorText(int result);
    bool isReceiptFollowed() const;
    TCommandRec announce(const Bytes& command) const;
    void exchange(TCommandRec& record);
    void exchangeNow(TCommandRec& record);
    int DecodeOutput(const TCommandRec& record);
    int GetCmdTimeout(std::uint16_t code) const;
    void prepareFor(ByteView command);
    void noteExchange(TCommandRec& record, int code);
    static int errorIn(ByteView answer);

    // Authorization.cpp
    void exchangeAuthorized(TCommandRec& record);
    void authorize(ByteView command, ByteView key);

    // EndOfReceipt.cpp
    void noteReceipt(int code, FunctionRef<void(IPrinterDriver&)> note);

    // Connecting.cpp
    int DoConnect();
    int letGo();
    std::string addressAsSet() const;
    IPrinterDriver& GetDriver();
    std::unique_ptr<IPrinterDriver> CreateDriver();
    void dropConnection();
    bool disconnectIdle(std::stop_token stop);

    // Settings.cpp
    int settingsResult();
    int explainFailure(int code);
    void LoadDrvParams(bool withLog);
    int SaveDrvParams(SettingsKey& store);
    void LoadDevices();
    void WriteLogStart();
    void WriteLogParameters();

    TEcrInfo readEcrInfo(std::string_view& step);

    // TableCommands.cpp
    auto keepTableProperties();
    bool hasFieldSize() const;
    void addFieldValue(Command& command) const;

    bool isLinkLost(int code) const;
    using Clock = std::chrono::steady_clock;
    int waitWhilePrinting(int wishedPause, Clock::time_point deadline = Clock::time_point::max(),
                          bool alsoWhileReceiptIsOpen = false);

    TLogger logger_{"TFiscalPrinter"};
    FairLock callLock_;
    FairLock sendLock_;
    TConnectionParams connectionParams_;
    TLogicDevices devices_;
    std::string unreadSettings_;  // why the stored settings do not hold, or nothing
    static inline std::atomic<int> objectsWithSettings_ = 0;
    bool hasSettings_ = false;
    bool loadsLog_ = false;  // there was no other object
    TPrinterCommands catalogue_;
    TPrinterModels models_;
    KnownRegister known_;
    TPrinterModel model_;  // the last one that was read, the defaults until then
    TTranslation translation_;
    std::string publishedSerial_;                // by which the bridge knows this register
    std::uint64_t fieldMin_ = 0, fieldMax_ = 0;  // whole, where the properties hold 32 bits
    std::shared_ptr<const CopiedState> savedState_ = std::make_shared<const CopiedState>();
    std::unique_ptr<IPrinterDriver> connection_;  // made by the first command
    int createdFor_ = 0;                          // the type of connection that it is for
    std::string reachedAt_;                       // by it, when a register first answered
    std::unique_ptr<IFirmwareUpdate> firmwareUpdate_;
    IBridgeEvents* bridgeEvents_ = nullptr;
    bool ownErrorRequest_ = false;  // the host asks for the text of an error itself
    bool systemFailed_ = false;     // the last exception came from the operating system
    std::optional<Bytes> failedInput_, failedOutput_;
    std::optional<std::map<Bytes, TCommandRec>> heardInRound_;  // by their questions
    const std::unique_ptr<storage::BegunTag> hostTag_;
    bool ICSEnabled_ = false;
    const std::unique_ptr<FormatChange> formatChange_;
    const std::unique_ptr<documents::Archive> archive_;
    const std::unique_ptr<OperatorExchange> operatorExchange_;
    const std::unique_ptr<marking::State> marking_;
    TAuthKeys authKeys_{*this};
    std::optional<std::uint32_t> registerNumber_;  // as the register's last status had it
    std::string knownSerialNumber_;                // the same as its model writes it

    ReceiptWatch receipts_;
    TDriverPlugins plugins_{*this};
    IdleTimer idleTimer_{[this](std::stop_token stop) { return disconnectIdle(stop); }};
};

}  // namespace talvex
