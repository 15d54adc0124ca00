/*
 * Builds a settings page of three independent check boxes: the journal report before a Z-report,
 * opening a session along with a receipt, and setting the register's clock when a session opens.
 */
#include "dialogs/frame/Page.h"

namespace talvex {

void TfmReportParams(Page& page) {
    page.add(CheckBox{"chbPrintJournalBeforeZReport",
                      "Cнимать отчет контрольной ленты перед снятием Z-отчета",
                      "PrintJournalBeforeZReport"});
    page.add(CheckBox{"chkAutoOpenSession", "Автоматически открывать смену при открытии чека",
                      "AutoOpenSession"});
    page.add(CheckBox{"chkCorrectDateTimeOnOpenSession",
                      "Автоматически синхронизировать дату и время в ККТ с ПК при открытии смены",
                      "CorrectDateTimeOnOpenSession"});
}

}  // namespace talvex
