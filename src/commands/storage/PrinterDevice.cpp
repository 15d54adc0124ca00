#include "commands/storage/PrinterDevice.h"

#include <algorithm>
#include <limits>

#include "foundation/DriverError.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

// A register that has or takes a message must also tell how large its blocks are.
std::size_t checkedBlockSize(std::size_t size) {
    if (size == 0) CheckMinLength({}, 1);
    return size;
}

}  // namespace

Command TPrinterDevice::begin(std::uint16_t code) const {
    return Command(printer_, code).Number(password_, 4);
}

Bytes TPrinterDevice::ReadOFDData() {
    const Bytes state = printer_.Execute(begin(0xFF30));
    CheckMinLength(state, 3);
    const std::size_t length = numberOf(ByteView(state).first(2));
    logger_.Debug("Length: {}, BlockSize: {}", length, state[2]);

    Bytes message;
    while (message.size() < length) {
        const std::size_t size = std::min(checkedBlockSize(state[2]), length - message.size());
        const Bytes block =
            printer_.Execute(begin(0xFF31).Number(message.size(), 2).Number(size, 1));
        // The operator would refuse a message with a hole in it, or worse, take it.
        if (block.size() != size) CheckMinLength({}, size);
        message.insert(message.end(), block.begin(), block.end());
    }
    return message;
}

void TPrinterDevice::WriteOFDData(ByteView data, Turn turn) {
    constexpr std::size_t longest = std::numeric_limits<std::uint16_t>::max();
    if (data.size() > longest) RaiseError(result::OtherFailure, "OFD data is too long");
    Bytes answer;
    turn([&] { answer = printer_.Execute(begin(0xFF32).Number(data.size(), 2)); });
    CheckMinLength(answer, 1);
    logger_.Debug("Length: {}, BlockSize: {}", data.size(), answer[0]);

    for (std::size_t offset = 0; offset < data.size();) {
        const std::size_t size = std::min(checkedBlockSize(answer[0]), data.size() - offset);
        turn([&] {
            printer_.Execute(
                begin(0xFF33).Number(offset, 2).Number(size, 1).Data(data.subspan(offset, size)));
        });
        offset += size;
    }
}

void TPrinterDevice::ReadOFDParams(std::string& server, int& port) {
    server = Trim2(printer_.DeviceToStr(readOperatorField(1)));
    port = static_cast<int>(numberOf(readOperatorField(2)));
}

// The driver has long known the model, and asking again would show in the host's results.
Bytes TPrinterDevice::readOperatorField(int field) {
    const int table = printer_.KnownModel().GetOFDTableNumber();
    return printer_.Execute(begin(0x1F).Number(table, 1).Number(1, 2).Number(field, 1));
}

}  // namespace talvex
