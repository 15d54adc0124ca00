#include "automation/DispItem.h"

#include <algorithm>

#include "foundation/Text.h"

namespace talvex {

const TDispItem* TDispItems::Item(LONG index) const {
    return index >= 0 && index < Count() ? &items_[index] : nullptr;
}

LONG TDispItems::IndexByName(std::string_view name) const {
    const auto found = names_.find(toLower(name));
    return found == names_.end() ? -1 : found->second;
}

void TDispItems::Add(const TDispItem& item) {
    for (const std::string_view name : {item.EngName, item.RusName})
        names_.emplace(toLower(name), Count());
    items_.push_back(item);
}

void TDispItems::MarkWritable(DISPID id) {
    const auto found = std::find_if(items_.rbegin(), items_.rend(),
                                    [id](const TDispItem& item) { return item.MemId == id; });
    if (found != items_.rend()) found->IsWritable = true;
}

TDispMembers::TDispMembers(ITypeInfo& info) {
    ULONG count = 0;
    info.GetFuncCount(&count);
    for (ULONG i = 0; i < count; ++i) {
        const FUNCDESC* function = nullptr;
        if (FAILED(info.GetFuncDesc(i, &function))) continue;
        TDispItem item = {function->memid,
                          function->name,
                          function->help,
                          function->result,
                          {function->params, function->paramCount}};
        if (function->invkind == DISPATCH_METHOD) {
            Methods.Add(item);
        } else if (function->invkind == DISPATCH_PROPERTYGET) {
            item.IsReadable = true;
            Props.Add(item);
        } else {
            Props.MarkWritable(item.MemId);
        }
    }
}

}  // namespace talvex
