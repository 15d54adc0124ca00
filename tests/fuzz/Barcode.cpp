// Whatever a host wants drawn becomes dots that fit on the paper, or an exception. The input is the
// type, the alignment, the width of a bar, the height, and what the barcode says.

#include <cstdlib>
#include <cstring>

#include "commands/barcodes/BarcodeRender.h"

using namespace talvex;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr int paper = 384, line = 320;
    std::int32_t height;
    TBarcodeRender render;
    constexpr std::size_t head = 2 + sizeof render.BarWidth + sizeof height;
    if (size < head) return 0;
    render.BarcodeType = data[0];
    render.BarcodeAlignment = data[1];
    std::memcpy(&render.BarWidth, data + 2, sizeof render.BarWidth);
    std::memcpy(&height, data + 2 + sizeof render.BarWidth, sizeof height);
    render.PrintWidth = paper;
    render.Data.assign(data + head, data + size);
    try {
        if (render.CreateBarcode().dots.size() * 8 > paper) std::abort();
    } catch (const std::exception&) {
    }
    try {
        if (render.Draw2DBarcode(height, line).picture.Width() > line) std::abort();
    } catch (const std::exception&) {
    }
    return 0;
}
