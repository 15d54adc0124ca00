// One register as 1C:Enterprise knows it: its settings, what is known of its receipt, and the
// operations of the standards. An operation sets properties of the main object and calls its
// members; what goes wrong is an exception, which the standard's driver turns into its last error.
//
// All devices of a driver share one main object, so only one of them is connected at a time.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Log.h"
#include "onec/DeviceParams.h"
#include "onec/MainObject.h"
#include "onec/ValuesArray.h"
#include "platform/FunctionRef.h"

namespace talvex {

class TDevice1C;

class TDevices1C {
  public:
    TDevice1C& Add();  // with the smallest free ID from 1 on
    void Remove(TDevice1C& device);
    TDevice1C* ItemByID(int id) const;  // null when there is none

    const TMainObject& Driver() const { return driver_; }

  private:
    int GetFreeID() const;

    TMainObject driver_;
    std::vector<std::unique_ptr<TDevice1C>> items_;
};

class TDevice1C {
  public:
    TDevice1C(const TMainObject& driver, int id) : driver_(driver), id_(id) {}
    ~TDevice1C();
    TDevice1C(const TDevice1C&) = delete;
    TDevice1C& operator=(const TDevice1C&) = delete;

    int ID() const { return id_; }

    // Settings.
    void SetParams(const T1CDriverParams& params);
    void ApplyDeviceParams();  // to the main object

    // Connecting.
    void Open(const TValuesArray& array);
    void DeviceTest(const TValuesArray& array, std::string& description);
    void Disconnect();

    // Receipts.
    void CancelCheck();

    TDeviceParams17 Params;

  protected:
    // Failures. The text is what 1C shows for the code.
    void Check(int code, std::string_view prefix = {});
    std::string GetResultCodeDescription(int code);
    template <class Interface>
    void Do(HRESULT (Interface::*method)(LONG*), std::string_view prefix = {}) {
        Check(driver_.run(method), prefix);
    }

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
    bool HasModelParam(int number);
    void ReadCapabilities(int font);
    void ReadSerialNumber();
    void ProgramPayNames();

    void CancelAnyCheck();
    void CancelReceipt();
    void FeedAndCut();

    const TMainObject& driver_;
    int id_;
    TLogger logger_{"TDevice1C"};

    int FLineLength = 0;  // characters
    bool FIsOpenedCheck = false, FIsFiscalCheck = false;
    bool FCapGetShortECRStatus = false, FCapOpenCheck = false;
    bool FPayProgrammed = false, FTaxProgrammed = false, FPrintCloseCheck = false;
    bool FPrintLogo = false, FBufferStrings = false;
    bool FUseAdminPassword = false;
    bool FOldKKT = false;  // without fiscal storage
    int FNonFiscalCheckNumber = 1;
    int FUserPassword = 0, FLogoSize = 0;
    std::string FSerialNumber;
    std::array<float, 4> FTax = {};
};

}  // namespace talvex
