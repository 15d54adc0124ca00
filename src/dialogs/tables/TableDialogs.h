// The windows behind the list of tables. Each returns when it is closed.
#pragma once

#include "dialogs/frame/Window.h"
#include "dialogs/tables/TableManager.h"

namespace talvex {

// The cells of one table, to see and change.
void ShowTableDlg(Window& owner, TTableManager& manager, TPrinterTable& table);

void ImportExportDlg(Window& owner, TTableManager& manager);

void ShowWriteTableErrorDlg(Window& owner, const TTableReport& report);
void ShowWriteTableReportDlg(Window& owner, const TTableReport& report);

}  // namespace talvex
