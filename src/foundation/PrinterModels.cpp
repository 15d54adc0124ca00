#include "foundation/PrinterModels.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>

#include "foundation/Log.h"
#include "foundation/Texts.h"
#include "foundation/Xml.h"

namespace talvex {

namespace {

constexpr std::string_view noNode = "XML узел не найден";
constexpr std::string_view noAttribute = "Атрибут XML узла не найден";

pugi::xml_node child(pugi::xml_node node, const char* name) {
    if (const pugi::xml_node found = node.child(name)) return found;
    throw std::runtime_error(fmt::format("{}, {}", GetRes(noNode), name));
}

std::string attribute(pugi::xml_node node, const char* name) {
    if (const pugi::xml_attribute found = node.attribute(name)) return found.value();
    throw std::runtime_error(fmt::format("{}, {}", GetRes(noAttribute), name));
}

TPrinterModel readModel(pugi::xml_node node) {
    TPrinterModel model;
    model.Name = attribute(node, "Name");
    model.SetParamValue(TPrinterModel::ModelIDParam, attribute(child(node, "ModelID"), "Value"));
    // Backwards, so that of two alike the first counts.
    for (auto param = node.last_child(); param; param = param.previous_sibling()) {
        const auto id = TPrinterModel::ParamIDByName(param.name());
        if (!id) continue;
        const std::string value = attribute(param, "Value");
        try {
            model.LoadParamValue(*id, value);
        } catch (const std::exception&) {  // its text has the value, which may be a password
            Logger().Write(LogLevel::Error,
                           fmt::format("{}, {}: the value is no number", model.Name, param.name()));
        }
    }
    return model;
}

std::string withoutPasswords(pugi::xml_node model) {
    for (const char* name : {"DefaultTaxPassword", "DefaultSysPassword"})
        model.child(name).attribute("Value").set_value("***");
    return ElementText(model);
}

void appendValue(pugi::xml_node parent, const std::string& name, std::string_view value) {
    parent.append_child(name.c_str()).append_attribute("Value") = std::string(value).c_str();
}

void appendModel(pugi::xml_node parent, const TPrinterModel& model) {
    pugi::xml_node node = parent.append_child("Model");
    node.append_attribute("Name") = model.Name.c_str();
    appendValue(node, "ModelID", fmt::to_string(model.ModelID));
    for (int i = 0; i < TPrinterModel::ParamCount(); ++i) {
        const TModelParamRec param = *model.ParamByIndex(i);
        if (param.ID < TPrinterModel::FirstRegisterName || param.Value != param.DefValue)
            appendValue(node, param.Name, param.Value);
    }
}

void sortByModelID(std::vector<TPrinterModel>& models) {
    std::stable_sort(models.begin(), models.end(),
                     [](const auto& a, const auto& b) { return a.ModelID < b.ModelID; });
}

}  // namespace

const TPrinterModel* TPrinterModels::ItemByModelID(std::int32_t modelID) const {
    const auto found = std::find_if(Items.begin(), Items.end(),
                                    [&](const auto& model) { return model.ModelID == modelID; });
    return found == Items.end() ? nullptr : &*found;
}

std::string TPrinterModels::Names() const {
    std::string names;
    for (const auto& model : Items) names.append(model.Name).append("\r\n");
    return names;
}

void LoadModelsXml(TPrinterModels& models, const Path& file) try {
    if (!std::filesystem::exists(file)) return;
    models.Items.clear();
    const pugi::xml_document document = ReadXmlFile(file);
    const pugi::xml_node root = document.child("Root");
    if (!root) throw std::runtime_error(GetRes(noNode));
    models.UseModelsInfo = attribute(child(root, "UseModelsInfo"), "Value") != "0";
    for (const pugi::xml_node node : child(root, "Models")) try {
            models.Items.push_back(readModel(node));
        } catch (const std::exception& error) {
            Logger().Write(LogLevel::Error,
                           fmt::format("{} {}", error.what(), withoutPasswords(node)));
        }
    sortByModelID(models.Items);
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Debug,
                   fmt::format("TXmlPrinterModels.LoadFromFile: {}", error.what()));
}

void SaveModelsXml(TPrinterModels models, const Path& file) {
    sortByModelID(models.Items);
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("Root");
    appendValue(root, "UseModelsInfo", models.UseModelsInfo ? "1" : "0");
    pugi::xml_node list = root.append_child("Models");
    for (const auto& model : models.Items) appendModel(list, model);
    WriteXmlFile(file, document, Access::Everyone);
}

}  // namespace talvex
