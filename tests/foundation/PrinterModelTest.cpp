#include <gmock/gmock.h>

#include <fstream>

#include "TestFolder.h"
#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/PrinterModels.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

TEST(PrinterModel, ParametersAreReachedByNameAndByNumber) {
    TPrinterModel model;
    EXPECT_TRUE(model.GetCapJrnSensor());
    EXPECT_EQ(model.GetFSTableNumber(), 18);
    model.SetMaxCmdLength(1024);
    EXPECT_EQ(model.GetParamValue(53), TPrinterModel::ParamValue("1024"));
    model.SetParamValue(24, "42");
    EXPECT_EQ(model.GetFont1Width(), 42);

    model.SetParamValue(31, 5);
    EXPECT_EQ(model.GetParamValue(31), TPrinterModel::ParamValue(0));
    model.SetParamValue(32, 7);
    EXPECT_EQ(model.ModelID, 7);
    model.SetParamValue(33, "Касса");
    EXPECT_EQ(model.GetParamValue(33), TPrinterModel::ParamValue("Касса"));

    EXPECT_THROW(model.SetParamValue(24, "wide"), std::runtime_error);
    for (const int id : {-1, 0, 85, 1256, 7095, 7523}) {
        SCOPED_TRACE(id);
        const auto message =
            testing::ThrowsMessage<EDriverError>("Invalid parameter ID, " + std::to_string(id));
        EXPECT_THAT([&] { model.GetParamValue(id); }, message);
        EXPECT_THAT([&] { model.SetParamValue(id, 1); }, message);
    }
}

TEST(PrinterModel, NamesOfRegistersFollowTheFiscalStorage) {
    TPrinterModel model;
    EXPECT_EQ(model.GetCashRegName(245), "Не используется");
    model.SetParamValue(1003, "Свое");
    EXPECT_EQ(model.GetOperRegName(3), "Свое");
    const std::string extended = model.GetCashRegNameEx(4096);

    model.SetCapFN(false);
    EXPECT_EQ(model.GetCashRegName(245), "Сумма продаж в смене из ЭКЛЗ");
    EXPECT_NE(model.GetOperRegName(3), "Свое");
    EXPECT_EQ(model.GetCashRegNameEx(4096), extended);
    model.SetParamValue(71, 1);
    EXPECT_EQ(model.GetCashRegName(245), "Не используется");

    EXPECT_THROW(model.GetOperRegName(1000), EDriverError) << "the parameter of a cash register";
    EXPECT_THROW(model.GetCashRegNameEx(5), EDriverError);
}

TEST(PrinterModel, ListsItsParametersInAscendingOrder) {
    const TPrinterModel model;
    ASSERT_EQ(TPrinterModel::ParamCount(), 81 + 256 + 256 + 427);
    std::vector<std::int32_t> ids;
    for (int i = 0; i < TPrinterModel::ParamCount(); ++i) {
        const auto param = model.ParamByIndex(i);
        ids.push_back(param->ID);
        EXPECT_EQ(TPrinterModel::ParamIDByName(param->Name), param->ID);
        EXPECT_EQ(param->Value, param->DefValue);
    }
    EXPECT_TRUE(std::is_sorted(ids.begin(), ids.end()));
    EXPECT_EQ(ids.back(), 7522);
    EXPECT_FALSE(model.ParamByIndex(TPrinterModel::ParamCount()));
    EXPECT_EQ(model.ParamByID(2007)->Text, "Денежный регистр 7");
}

TEST(ModelsXml, LosesOnlyTheDamagedModel) {
    const TestFolder folder;
    const Path file = folder.path() / "Models.xml", log = folder.path() / "logs" / "a.log";
    std::ofstream(file) << R"(<?xml version="1.0" encoding="UTF-8"?>
<Root><UseModelsInfo Value="1"/><Models>
  <Model Name="B"><ModelID Value="9"/><FSTableNumber Value="20"/><CapFN Value="0"/>
    <OperRegNumber5 Value="Пятый"/><Unheard/></Model>
  <Model Name="no ID"><DefaultSysPassword Value="4711"/></Model>
  <Model Name="no value"><ModelID Value="1"/><CapFN/></Model>
  <Model Name="no number"><ModelID Value="one"/></Model>
  <Model Name="A"><ModelID Value="3"/><CapFN Value="True"/><FSTableNumber Value=""/>
    <DefaultSysPassword Value="0815x"/><DefaultTaxPassword Value="7"/></Model>
</Models></Root>)";
    Logger().SetFileName(log);
    Logger().SetEnabled(true);
    TPrinterModels models;
    LoadModelsXml(models, file);
    Logger().SetEnabled(false);

    EXPECT_EQ(models.Names(), "A\r\nB\r\n");
    EXPECT_TRUE(models.UseModelsInfo);
    const TPrinterModel* model = models.ItemByModelID(9);
    ASSERT_TRUE(model);
    EXPECT_EQ(model->GetFSTableNumber(), 20);
    EXPECT_EQ(model->GetOperRegName(5), "Пятый");
    EXPECT_EQ(model->GetCashRegName(245), "Не используется") << "loading renames nothing";
    EXPECT_EQ(models.ItemByModelID(3)->GetFSTableNumber(), 18) << "a bad value costs only itself";
    EXPECT_EQ(models.ItemByModelID(3)->GetDefaultTaxPassword(), 7);
    EXPECT_FALSE(models.ItemByModelID(1));

    const Bytes written = readFile(log);
    EXPECT_THAT(std::string(charactersOf(written)),
                testing::AllOf(HasSubstr("ModelID <Model Name=\"no ID\">"), HasSubstr("no value"),
                               HasSubstr("no number"), HasSubstr("A, CapFN"),
                               Not(HasSubstr("4711")), Not(HasSubstr("0815"))));
}

TEST(ModelsXml, ReadsWhatItWrote) {
    const TestFolder folder;
    const Path file = folder.path() / "Models.xml";
    TPrinterModels models;
    models.Items.resize(2);
    models.Items[0].Name = "Касса <1>";
    models.Items[0].ModelID = 5;
    models.Items[0].SetCapFN(false);  // renames registers
    models.Items[0].SetDefaultSysPassword(77);
    SaveModelsXml(models, file);
    TPrinterModels read;
    LoadModelsXml(read, file);

    EXPECT_EQ(read.Names(), "\r\nКасса <1>\r\n");
    for (const TPrinterModel& model : models.Items)
        for (int i = 0; i < TPrinterModel::ParamCount(); ++i)
            EXPECT_EQ(read.ItemByModelID(model.ModelID)->ParamByIndex(i)->Value,
                      model.ParamByIndex(i)->Value);
}

TEST(ModelsXml, KeepsItsModelsWithoutAFile) {
    TPrinterModels models;
    models.Items.resize(1);
    LoadModelsXml(models, "/nowhere/Models.xml");
    EXPECT_EQ(models.Items.size(), 1u);
}

}  // namespace
