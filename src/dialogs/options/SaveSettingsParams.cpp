/*
 * Builds the page that chooses the registry key for the settings and can load them from there at
 * once.
 */
#include "dialogs/frame/Page.h"

namespace talvex {

void TfmSaveSettingsParams(Page& page) {
    page.addNote("lblSaveSettings", "Ключ реестра для хранения настроек:");
    Setting& root = page.add(RadioButtons{
        {{"rbLocalMachine", "HKEY_LOCAL_MACHINE", 0}, {"rbCurrentUser", "HKEY_CURRENT_USER", 1}},
        "SaveSettingsType",
        0});
    // Only the reading happens under the chosen key; "OK" decides where the settings stay.
    page.addButton("btnLoadParams", "Загрузить настройки из выбранного ключа реестра",
                   [&page, &root] {
                       // Read before the job starts, since the job runs on another thread and must
                       // touch no control.
                       const int chosen = root.number();
                       page.work([&] {
                           page.driver().Do({Keep("SaveSettingsType"),
                                             Set("SaveSettingsType", chosen), Call("ReadParams")});
                       });
                       page.reloadAllFrom(chosen);
                       // Shown again after the reload, so that the person's choice stands whatever
                       // the reload put there.
                       root.show(Variant(LONG{chosen}));
                   });
}

}  // namespace talvex
