#include "dialogs/frame/Page.h"

namespace talvex {

void TfmBarcode(Page& page) {
    constexpr int byModel = 3, lastLine = 65535;
    page.add(DropDownList{"cbSwapBytesMode",
                          "Режим печати линии:",
                          "SwapBytesMode",
                          {"Переворачивать байты", "Не переворачивать байты",
                           "Свойство драйвера SwapBytes", "Описание модели ФР (файл Models.xml)"},
                          byModel})
        .wide();
    page.add(NumberEdit{"edtBarcodeFirstLine", "Номер строки для загрузки штрихкода графикой:",
                        "BarcodeFirstLine", 1, lastLine, 1});
}

}  // namespace talvex
