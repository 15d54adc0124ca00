// The settings of the receipt export: one set for all COM ports, and one for each. They lie in a
// file of their own, CashControl.cfg, whose format other programs read.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "foundation/Secrets.h"
#include "platform/Files.h"

namespace talvex {

enum class TCashControlMode { cmCommonParams, cmPortParams };
enum class TNetProtocol { npUDP, npTCP };

struct TCashParam {
    std::string Port = "4000";  // also the name of a service
    std::string Host = "127.0.0.1";
    std::string Caption;
    std::int32_t Password = DefaultSysPassword;  // of the register, to read operators' names
    TNetProtocol NetProtocol = TNetProtocol::npTCP;
    std::int32_t HeaderLineCount = 0;  // printed lines ahead of a receipt's first item
    std::uint32_t CashProtocol = 0;
    bool UseTextAsWareName = false;       // an item is named by a line printed before it,
    std::int32_t WareNameLineNumber = 0;  // this one, from 1
    std::string PosControlReceiptSeparator;

    bool GetUseTCP() const { return NetProtocol == TNetProtocol::npTCP; }
    void SetUseTCP(bool value) { NetProtocol = value ? TNetProtocol::npTCP : TNetProtocol::npUDP; }
};

struct TCashParams {
    TCashParams() { SetDefaults(); }

    void SetDefaults();
    void Load();  // what cannot be read is logged and gives the defaults
    void Read();  // the same, but then throws and changes nothing
    void Save() const;

    // The set that serves a COM port. A port may have none; the second function then raises an
    // exception.
    const TCashParam* FindParam(int comNumber) const;
    const TCashParam& GetCurrentParam(int comNumber) const;

    bool Enabled = false;
    std::int32_t ItemIndex = 0;  // the set that the settings page showed last
    TCashControlMode Mode = TCashControlMode::cmCommonParams;
    std::vector<TCashParam> Items;  // never empty; the first is that for all ports
};

// The contents of the file.
Bytes encodeCashParams(const TCashParams& params);
TCashParams decodeCashParams(ByteView file);  // raises an exception when it is damaged

}  // namespace talvex
