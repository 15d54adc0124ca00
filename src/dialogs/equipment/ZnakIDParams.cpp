#include <fmt/format.h>

#include "dialogs/equipment/ComPorts.h"
#include "dialogs/frame/Page.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

// The scanner reads this code from the paper, and from then on shares a key with the register.
void printAgreement(Driver& driver, int dotSize) {
    constexpr int qrCode = 3, left = 1, linesToFeed = 14;
    driver.Do({Keep("BarcodeType"),
               Keep("BarcodeDataLength"),
               Keep("BarcodeStartBlockNumber"),
               Keep("BarcodeParameter1"),
               Keep("BarcodeParameter2"),
               Keep("BarcodeParameter3"),
               Keep("BarcodeParameter4"),
               Keep("BarcodeParameter5"),
               Keep("BarcodeAlignment"),
               Keep("StringQuantity"),
               Call("MCScannerReadKey"),
               Call("MCScannerKeyAgreement"),  // it tells what the code is made of
               Set("BarcodeType", qrCode),
               Set("BarcodeParameter1", 0),
               Set("BarcodeParameter2", 0),
               Set("BarcodeParameter3", dotSize),
               Set("BarcodeParameter4", 0),
               Set("BarcodeParameter5", 1),
               Set("BarcodeAlignment", left),
               Call("Print2DBarcode"),
               Set("StringQuantity", linesToFeed),
               Call("FeedDocument")});
}

}  // namespace

void TfmZnakIDParams(Page& page) {
    page.add(CheckBox{"chkMCScannerAutoSendMCStatus",
                      "Автоматически управлять индикацией сканера ЗНАК ID при проверке КМ",
                      "MCScannerAutoSendMCStatus"});
    Setting& port =
        addComPorts(page, "cbScannerComPort", "COM порт сканера:", "MCScannerComNumber", 255);
    Setting& info = page.add(TextEdit{.name = "edtInfo",
                                      .caption = "Состояние сканера:",
                                      .place = {},
                                      .isReadOnly = true})
                        .wide();
    const auto say = [&info](std::string_view text) { info.show(Variant(text)); };

    // A scanner that does not answer is a result like any other.
    const auto ask = [&page, say](const ObjectCalls& question, std::string_view found,
                                  std::string_view nothing) {
        ObjectCalls calls = question;
        for (const char* property :
             {"MCScannerComNumber", "MCScannerDeviceName", "MCScannerDeviceType",
              "MCScannerFirmwareVersion", "MCScannerHardwareVersion"})
            calls.push_back(Get(property));
        ObjectAnswer answer;
        page.work([&] { answer = page.driver().Run(calls); });
        if (answer.code != 0) {
            say(GetRes(nothing));
            return 0;
        }
        const auto hex = [&](int index, int width) {
            return fmt::format("{:0{}x}", answer.value<int>(index), width);
        };
        say(Format(GetRes(found), answer.value<std::string>(1), hex(2, 2), hex(3, 4), hex(4, 4)));
        return answer.value<int>(0);
    };
    page.addButton("btnSearch", "Найти сканер", [&port, say, ask] {
        say(GetRes("Поиск..."));
        const int found = ask({Call("MCScannerSearchDevice")},
                              "Найден: %s (%s); Fw ver: 0x%s; Hw ver: 0x%s", "Сканер не найден");
        if (found >= 1) port.show(Variant(LONG{found}));
    });
    page.addButton("btnCheckConnection", "Провериь связь со сканером", [&port, say, ask] {
        say(GetRes("Проверка связи..."));
        ObjectCalls question = {Call("MCScannerReadDeviceStatus")};
        if (port.value())
            question.insert(question.begin(), Set("MCScannerComNumber", port.number()));
        ask(question, "Есть связь: %s (0x%s) ; Fw ver: 0x%s; Hw ver: 0x%s", "Нет связи");
    });
    Setting& dotSize = page.add(NumberEdit{
        .name = "edtDotSize", .caption = "Размер точки QR (3..8):", .place = {}, .standard = 8});
    dotSize.show(*dotSize.standard());
    page.addButton("btnPrintQRAgreement", "Распечатать QR код для согласования со сканером",
                   [&page, &dotSize] {
                       const int size = dotSize.number();
                       page.store();
                       page.work([&] { printAgreement(page.driver(), size); });
                       page.showMessage(GetRes("QR код распечатан на ККТ.") + "\r\n" +
                                        GetRes("Отсканируйте его сканером") + "\r\n" +
                                        GetRes("для согласования сканера и ККТ"));
                   });
}

}  // namespace talvex
