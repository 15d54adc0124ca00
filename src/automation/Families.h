// Every family of commands whose functions the type-library source names. Only the members'
// wrappers include this, so a change of one family leaves the others alone.
#pragma once

#include "commands/acceptor/Acceptor.h"
#include "commands/authorization/Authorization.h"
#include "commands/barcodes/Barcodes.h"
#include "commands/declarative/DeclarativeCheck.h"
#include "commands/documents/Documents.h"
#include "commands/firmware/Firmware.h"
#include "commands/fonts/Fonts.h"
#include "commands/graphics/Graphics.h"
#include "commands/journal/Journal.h"
#include "commands/marking/Marking.h"
#include "commands/memory/FiscalMemory.h"
#include "commands/paper/Paper.h"
#include "commands/payments/Payments.h"
#include "commands/service/Service.h"
#include "commands/slip/Slip.h"
#include "commands/status/Status.h"
#include "plugins/marking_scanner/MarkingScanner.h"
#include "plugins/receipt_copy/ReceiptCopies.h"
#include "plugins/receipt_export/CashControl.h"
#include "plugins/sbp/Sbp.h"
