#include "dialogs/frame/Page.h"

namespace talvex {

void TfmCommandRetry(Page& page) {
    constexpr int least = 1, most = 100;
    page.add(NumberEdit{"edtCommandRetryCount",
                        "Масимальное количество повторов:", "CommandRetryCount", least, most, 3});
    page.addNote("Label1",
                 "Повтор команд работает для комад, не изменяющих состояние ФР.\n"
                 "Это запросы состояния, запрос параметров устройства и т.д.");
    page.add(NumberEdit{"edtMaxAnsCount", "Количество повторов чтения ответа:",
                        "MaxAnswerReadCount", least, most, 5});
    page.add(CheckBox{"chkDoNotSendENQ", "Не посылать ENQ перед каждой командой", "DoNotSendENQ",
                      false});
    page.add(NumberEdit{"edtMaxCmdCount", "Макс. количество повторов посылки команды:",
                        "MaxCommandSendCount", least, most, 5});
    page.addNote("lblMaxCmdCount", "(Протокол ККТ 2.0)");
}

}  // namespace talvex
