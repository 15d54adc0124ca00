#include "dialogs/frame/Page.h"
#include "foundation/BinUtils.h"
#include "foundation/Texts.h"

namespace talvex {

// The key is never read back: the field shows only what a person types.
void TfmAuthKey(Page& page) {
    constexpr std::size_t keySize = 16;
    Setting& key = page.add(TextEdit{"edtAuthKey", "Ключ авторизации:", {}}).wide();
    page.addNote("lblHex", "(HEX-формат, 16 байт)");
    page.addButton(
        "btnSaveAuthKey", "Сохранить ключ авторизации средствами драйвера", [&page, &key] {
            const std::string typed = key.text();
            if (HexToStr(typed).size() != keySize)
                throw std::runtime_error(GetRes("Ключ введен некорректно"));
            page.work([&] { page.driver().Do({Set("AuthKey", typed), Call("SaveAuthKey")}); });
            key.show(Variant(""));
            page.showMessage(GetRes("Ключ успешно сохранен!"));
        });
    page.add(
        RadioButtons{{{"rbUseProperty", "Использовать свойство драйвера AuthKey", 0},
                      {"rbKeepDriver", "Хранить ключ средствами драйвера (не рекомендуется)", 1}},
                     "AuthKeyStorageType"});
}

}  // namespace talvex
