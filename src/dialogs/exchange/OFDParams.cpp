#include "dialogs/frame/Page.h"

namespace talvex {

void TfmOFDParams(Page& page) {
    page.add(CheckBox{"chkEnabled", "Передавать данные ФН на сервер ОФД средствами драйвера",
                      "OFDEnabled", false});
    page.add(CheckBox{"chkAutoOFDExchange",
                      "Всегда передавать данные средствами драйвера для моделей с поддержкой EoD",
                      "AutoOFDExchange"});
    page.add(NumberEdit{
        .name = "edtTimeout",
        .caption = "Период опроса, сек.:",
        .place = "OFDPollPeriod",
        .least = 1,
        .most = 32767,
        .standard = 5,
    });
    page.add(NumberEdit{
        .name = "edtOFDReadTimeout",
        .caption = "Таймаут ответа ОФД, мс:",
        .place = "OFDReadTimeout",
        .standard = 25000,
    });
}

}  // namespace talvex
