// The models that the driver knows: those of the file Models.xml, in the order of their IDs. Every
// register of another model counts as one with the defaults, a fresh TPrinterModel.
#pragma once

#include <string>
#include <vector>

#include "foundation/PrinterModel.h"
#include "platform/Files.h"

namespace talvex {

struct TPrinterModels {
    std::vector<TPrinterModel> Items;
    bool UseModelsInfo = false;  // of the file; the driver itself does not ask

    const TPrinterModel* ItemByModelID(std::int32_t modelID) const;  // the first, or none
    std::string Names() const;                                       // each with CR LF
};

// What is wrong with the file is logged. A missing file changes nothing, a damaged model is left
// out, and a parameter whose value is no number keeps its default.
void LoadModelsXml(TPrinterModels& models, const Path& file);
void SaveModelsXml(TPrinterModels models, const Path& file);  // throws

}  // namespace talvex
