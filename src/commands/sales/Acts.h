// What a register command means to a plug-in that follows what the shop does. New commands for old
// acts have their place here, so that every plug-in knows them.
#pragma once

#include <cstdint>

namespace talvex {

enum class Act {
    Other,
    Status,
    WriteTable,
    PrintLine,
    EndText,  // printed lines are complete, and none of them belongs to what follows
    OpenDrawer,
    OpenShift,
    Report,  // of the shift, which goes on
    CloseShift,
    CashIn,
    CashOut,
    OpenReceipt,
    Item,
    FiscalItem,      // with the fields that fiscal storages need
    DiscountedItem,  // with a discount and a surcharge of its own
    Storno,
    Discount,  // or a surcharge taken back
    Surcharge,
    Subtotal,
    CloseReceipt,
    CloseReceiptInDetail,  // with more than four payments
    CancelReceipt,
    MakeCorrection,  // a whole receipt in one command
};

constexpr Act actOf(std::uint16_t command) {
    switch (command) {
        case 0x11:
            return Act::Status;
        case 0x1E:
            return Act::WriteTable;
        case 0x12:
        case 0x17:
        case 0x2F:
            return Act::PrintLine;
        case 0x53:
            return Act::EndText;
        case 0x28:
            return Act::OpenDrawer;
        case 0xE0:
            return Act::OpenShift;
        case 0x40:
            return Act::Report;
        case 0x41:
            return Act::CloseShift;
        case 0x50:
            return Act::CashIn;
        case 0x51:
            return Act::CashOut;
        case 0x8D:
            return Act::OpenReceipt;
        case 0x80:
        case 0x81:
        case 0x82:
        case 0x83:
            return Act::Item;
        case 0xFF46:
            return Act::FiscalItem;
        case 0xFF0D:
        case 0xFF44:
            return Act::DiscountedItem;
        case 0x84:
            return Act::Storno;
        case 0x86:
        case 0x8B:
            return Act::Discount;
        case 0x87:
        case 0x8A:
            return Act::Surcharge;
        case 0x89:
            return Act::Subtotal;
        case 0x85:
        case 0xCC:
            return Act::CloseReceipt;
        case 0x8E:
        case 0xFF45:
        case 0xFF76:
        case 0xFF78:
            return Act::CloseReceiptInDetail;
        case 0x88:
            return Act::CancelReceipt;
        case 0xFF36:
        case 0xFF4A:
        case 0xFF77:
        case 0xFF79:
            return Act::MakeCorrection;
        default:
            return Act::Other;
    }
}

constexpr bool isReport(Act act) { return act == Act::Report || act == Act::CloseShift; }

// What shows, when it succeeds, that no receipt was open any more, though nobody has seen it end.
constexpr bool needsNoReceipt(Act act) {
    return act == Act::OpenReceipt || act == Act::OpenShift || act == Act::CashIn ||
           act == Act::CashOut || act == Act::MakeCorrection || isReport(act);
}

constexpr bool closesReceipt(std::uint16_t command) {
    const Act act = actOf(command);
    return act == Act::CloseReceipt || act == Act::CloseReceiptInDetail;
}

// By the commands of the fiscal storage, whose answers name the document.
constexpr bool closesFiscally(std::uint16_t command) {
    return closesReceipt(command) && command > 0xFF;
}

// The fiscal storage can also give up the document that has been begun.
constexpr bool cancelsReceipt(std::uint16_t command) {
    return actOf(command) == Act::CancelReceipt || command == 0xFF08;
}

}  // namespace talvex
