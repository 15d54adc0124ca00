// One register as 1C:Enterprise knows it: its settings, what is known of its receipt, and what the
// operations of all standards are made of. An operation is a function that gets the device, in a
// header for what belongs together: it sets properties of the main object and calls its members.
// What goes wrong is an exception, which the standard's driver turns into its last error.
//
// All devices of a driver share one main object, so only one of them is connected at a time.
#pragma once

#include <array>
#include <chrono>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "commands/sales/ReceiptSum.h"
#include "foundation/DeviceValues.h"
#include "foundation/Log.h"
#include "onec/device/DeviceParams.h"
#include "onec/device/MainObject.h"
#include "onec/device/ValuesArray.h"
#include "onec/documents/MarkingXml3.h"
#include "platform/FunctionRef.h"
#include "platform/MachineLock.h"

namespace talvex {

class TDevice1C;

class TDevices1C {
  public:
    TDevice1C& Add();  // with the smallest free ID from 1 on
    void Remove(TDevice1C& device);
    TDevice1C* ItemByID(int id) const;  // null when there is none
    const TMainObject& Driver() const { return driver_; }

    int BPOVersion = 0;  // of the standard by which 1C speaks to them: 21 is 1.7, 22 is 2.2

  private:
    int GetFreeID() const;

    TMainObject driver_;
    std::vector<std::unique_ptr<TDevice1C>> items_;
};

// How long an operation waits for a register that is busy, and between two questions.
struct DeviceWaits {
    std::chrono::milliseconds ready = std::chrono::seconds(30),
                              readyPause = std::chrono::seconds(1);
    std::chrono::milliseconds printing = std::chrono::seconds(60), printingPause{300};
    std::chrono::milliseconds connecting = std::chrono::seconds(25);
};
inline DeviceWaits deviceWaits;  // tests are less patient

// What `Assign` copies.
struct TDeviceState {
    TDeviceParams17 Params;

    int FLineLength = 0;  // characters
    bool FIsOpenedCheck = false, FIsFiscalCheck = false, FIsReturnCheck = false;
    bool FIsCorrection = false;
    bool FCapOpenCheck = false, FPayProgrammed = false, FPrintLogo = false;
    int fRecType = 0;                // of the receipt, as 1C numbers them
    bool FSessionRegOpened = false;  // the open receipt was opened to check marking codes
    int FSessionRegNumber = 0;       // and its shift
    std::optional<ReceiptSum> FSum;  // of the open receipt, as far as the device can count it
    std::string FReceiptName;        // what tells it from all others
    int FNonFiscalCheckNumber = 1;
    int FLogoSize = 0;
    std::string FSerialNumber;
    std::array<float, 4> FTax = {};  // percent
};

class TDevice1C : public TDeviceState {
  public:
    TDevice1C(const TMainObject& driver, int id) : driver_(driver), id_(id) {}
    ~TDevice1C();
    TDevice1C(const TDevice1C&) = delete;
    TDevice1C& operator=(const TDevice1C&) = delete;

    int ID() const { return id_; }

    // Settings.
    void SetParams(const T1CDriverParams& params);
    void Assign(const TDeviceState& source) { static_cast<TDeviceState&>(*this) = source; }
    void ApplyDeviceParams();  // to the main object

    // Connecting: with a value array, with the settings as they are, and for the standards
    // since 1.7, which also end what was left open.
    void Open(const TValuesArray& array);
    void Open2();
    void Open3();
    void DeviceTest(const TValuesArray& array, std::string& description);
    void DeviceTest2(std::string& description);
    void Disconnect();
    void RebootECR() { Do(&ITalvex49::RebootKKT); }
    void WaitForConnect();

    void PrintDepartmentReport() { PrintReport(&ITalvex49::PrintDepartmentReport); }
    void PrintTaxReport() { PrintReport(&ITalvex49::PrintTaxReport); }

    // The register's tables. 18, 19 and 24 are those of the fiscal storage, of the operator and of
    // automatic devices, wherever a model has them.
    std::string ReadTableStr(int table, int row, int field);
    int ReadTableInt(int table, int row, int field);
    void WriteTableStr(int table, int row, int field, std::string_view value);
    void WriteTableInt(int table, int row, int field, int value);
    std::string GetFFDVersion();  // "1.0.5"

    // What goes with the next document. An empty text leaves it to the register.
    void SetCashierPassword(std::string_view cashierName);
    void SetCashierVATIN(std::string_view inn);
    void SetSenderEmail(std::string_view email);
    void SetOperationOnline();

    // Failures. The text is what 1C shows for the code.
    void Check(int code, std::string_view prefix = {});
    std::string GetResultCodeDescription(int code);
    template <class Interface>
    void Do(HRESULT (Interface::*method)(LONG*), std::string_view prefix = {}) {
        Check(whenPrinted([&] { return driver_.run(method); }), prefix);
    }
    // A command that the register refuses because it still prints has done nothing, and is given
    // again. Not for members that may have sold something before they are refused.
    int whenPrinted(FunctionRef<int()> command);

    // Every operation runs under the administrator's password; what differs is what 1C reads when
    // the register refuses it.
    void SetAdminPassword();
    void SetUserPassword();

    // Keeps other programs from the register for a sequence of commands, and while a receipt that
    // was opened here is open.
    class PortLock {
      public:
        explicit PortLock(TDevice1C& device);
        ~PortLock();
        PortLock(const PortLock&) = delete;
        PortLock& operator=(const PortLock&) = delete;

      private:
        TDevice1C& device_;
    };

    // Waiting.
    int GetStatus() { return driver_.run(&ITalvex49::GetShortECRStatus); }
    void CheckStatus();      // until the register can take a document
    bool isPrinting();       // by the last status; a printer with new paper goes on
    void WaitForPrinting();  // never fails
    template <class Interface>
    void PrintAndWait(HRESULT (Interface::*method)(LONG*), bool force = false) {
        printAndWait([&] { return driver_.run(method); }, force);
    }
    void PrintString(std::string_view line);
    void printAndWait(FunctionRef<int()> operation, bool force);

    // What is known of the register.
    Variant ModelParam(int number);
    bool HasModelParam(int number) { return NumberOf(ModelParam(number)) != 0; }
    static int NumberOf(Variant value);
    int GetModelID() { return NumberOf(ModelParam(mpModelID)); }
    int MeasureLine(int font);  // in characters; 0 when the register does not tell
    void ReadCapabilities(int font);
    void ReadSerialNumber();
    void ReadTaxNames();
    void ReadDepartments();
    void ProgramPayNames();

    void CheckReceiptOpened() const;
    void SafeOpenCheck();  // of the type that the main object has been given
    void CancelAnyCheck();
    void CancelReceipt();
    void FeedAndCut();

    const TMainObject& Driver() const { return driver_; }
    const TLogger& Logger() const { return logger_; }
    // No register is behind the device: it is reached by URL or is the cloud service. Writes so to
    // the log.
    bool IsElsewhere(std::string_view operation) const;

    int BPOVersion = 0;
    // Documents of the call that is running, with the registers or services that make them. They
    // stay noted until it has succeeded.
    std::vector<std::pair<std::string, std::string>> FCalls;
    MachineMark FCloudDocument;  // of that call, for as long as 1C has not been told of it
    bool FUseAdminPassword = false;
    bool FOldKKT = false;  // without fiscal storage
    int FFFDVersion = 0;
    std::string FAddressSiteInspections, FSenderEmail;
    std::array<std::string, 10> FTaxNames;
    std::array<std::string, 16> FDepartments;

    // Marking codes of standards 3.x: those that are sold without a check, and the last check.
    std::set<Bytes> FOSUCodes;
    std::optional<standard3::TProcessingKMResult> FProcessingKMResult;

  private:
    const TMainObject& driver_;
    int id_;
    TLogger logger_{"TDevice1C"};

    void Test(std::string& description);
    void EndDocument();  // by the last status
    void PrintReport(HRESULT (ITalvex::*report)(LONG*));
    void ChooseField(int table, int row, int field);
    int CorrectTableNumber(int table);
};

// The register's mask for a tax system of 1C.
constexpr int TaxToBin(int code) { return code < 0 || code > 6 ? 0 : 1 << code; }

}  // namespace talvex
