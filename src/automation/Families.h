// Every family of commands whose functions the type-library source names. Only the members'
// wrappers include this, so a change of one family leaves the others alone.
#pragma once

#include "commands/acceptor/Acceptor.h"
#include "commands/marking/Marking.h"
