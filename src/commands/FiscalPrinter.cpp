#include "commands/FiscalPrinter.h"

#include "commands/connection/Connection.h"
#include "commands/documents/Archive.h"
#include "commands/marking/MarkingState.h"
#include "commands/storage/BegunTag.h"
#include "commands/storage/FormatChange.h"
#include "commands/storage/OperatorExchange.h"
#include "foundation/Folders.h"
#include "foundation/Secrets.h"
#include "foundation/StorageRoot.h"
#include "foundation/Version.h"

namespace talvex {

TFiscalPrinter::TFiscalPrinter()
    : hostTag_(std::make_unique<storage::BegunTag>()),
      formatChange_(std::make_unique<FormatChange>(*this)),
      archive_(std::make_unique<documents::Archive>(*this)),
      operatorExchange_(std::make_unique<OperatorExchange>(*this)),
      marking_(std::make_unique<marking::State>()) {
    const TVersionInfo version = GetFileVersionInfo();
    FDriverMajorVersion = version.MajorVersion;
    FDriverMinorVersion = version.MinorVersion;
    FDriverRelease = version.ProductRelease;
    FDriverBuild = version.ProductBuild;
    FDriverVersion = GetFileVersionInfoStr();
    SysAdminPassword = DefaultSysPassword;
    Set_Password(DefaultSysPassword);
    Set_SlipStringInterval(24);
    SetFMFlags(1);
    ClearResult();
    connection::LoadCommandParams(*this);
    LoadModelsXml(models_, GetModulePath() / "Models.xml");
}

TFiscalPrinter::~TFiscalPrinter() {
    if (firmwareUpdate_) firmwareUpdate_->Stop();
    idleTimer_.Stop();
    Disconnect();
    if (hasSettings_) --objectsWithSettings_;
}

std::string_view TFiscalPrinter::nameOfProperty(const void* field) const {
    std::string_view name;  // the first, where an older property was given a second name
    const auto add = [&](const char* property, auto member) {
        if constexpr (std::is_member_object_pointer_v<decltype(member)>)
            if (name.empty() && static_cast<const void*>(&(this->*member)) == field)
                name = property;
    };
#include "PropertyNames.inc"
    return name;
}

void TFiscalPrinter::SetICSEnabled(bool value) {
    if (value && !ICSEnabled_)
        logger_.Info("ICSEnabled: this system has no shared connection that could be reset");
    ICSEnabled_ = value;
}

int TFiscalPrinter::GetSaveSettingsType() const { return GetStorageType(); }

void TFiscalPrinter::SetSaveSettingsType(int value) { SetStorageType(value); }

void TFiscalPrinter::tellBridge(
    FunctionRef<void(IBridgeEvents&, const std::string& serialNumber)> event) {
    // Nobody can have subscribed to a register that the bridge has not yet asked about.
    if (!bridgeEvents_ || !known_.isPublished) return;
    try {
        if (bridgeEvents_->IsSubscribed(publishedSerial_)) event(*bridgeEvents_, publishedSerial_);
    } catch (const std::exception& error) {
        logger_.Error("{}", error.what());
    }
}

}  // namespace talvex
