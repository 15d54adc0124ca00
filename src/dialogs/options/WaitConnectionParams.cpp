/*
 * Builds the page of connection settings: timeouts and delays in milliseconds, and switches for
 * reconnecting, TLS and closing an idle connection.
 */
#include "dialogs/frame/Page.h"

namespace talvex {

void TfmWaitConnectionParams(Page& page) {
    page.add(NumberEdit{"edtConnectionTimeout",
                        "Таймаут ожидания подключения, мс:", "ConnectionTimeout"});
    // The note speaks of the connection timeout only, so it belongs next to that field and not to
    // the TCP one below.
    page.addNote("lblInfo",
                 "Таймаут ожидания подключения используется при выполнении методов WaitConnect и "
                 "WaitForPrinting. Этот параметр задает время ожидания возобновления связи в "
                 "случае отсутствия или потери связи с устройством.");
    page.add(CheckBox{"chkReconnectPort",
                      "Пытаться переподключить порт, в случае ошибки \"порт недоступен\"",
                      "ReconnectPort"});
    page.add(NumberEdit{"edtTCPConnectionTimeout",
                        "Таймаут подключения по TCP, мс:", "TCPConnectionTimeout"});
    page.add(NumberEdit{
        "edtSyncTimeout",
        "Задержка при синхронизации протокола 2.0, мс (0 - нет задержки):", "SyncTimeout"});
    page.add(
        NumberEdit{"edtDelayOnDisconnect", "Задержка после отключения, мс", "DelayOnDisconnect"});
    // The fields are named here because isNumber is set too: this value is a number in the driver,
    // not a truth value like those of the other boxes.
    page.add(CheckBox{.name = "chkUseTLS",
                      .caption = "Подключаться к ККТ по протоколу TLS/SSL (Только для касс, "
                                 "поддерживающих прошивку верси D.X, требуется настройка)",
                      .place = "TLSMode",
                      .isNumber = true});
    page.add(CheckBox{"chkDisconnectOnIdle",
                      "Разрывать связь при простое (экспериментальная функция)",
                      "DisconnectOnIdle"});
    // Nothing ties this field to the box above, so it can be filled in whichever way the box
    // stands.
    page.add(NumberEdit{"edtDisconnectOnIdleTimeout", "Разрывать связь при простое более, мс",
                        "DisconnectOnIdleTimeout"});
}

}  // namespace talvex
