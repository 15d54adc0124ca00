// Registrations of standards 3.x, on a device of its own.

#include "onec/DeviceFixture.h"
#include "onec/Xmllint.h"
#include "onec/registration/Registration3.h"

using namespace talvex::standard3;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Registers an emulated till through OperationFN, reads the result back with GetDataKKT and checks
// what happens when a step is refused or its answer is lost. The builder supplies the attributes
// common to the packages, and each test adds its own. The fixture first stores another address, so
// a register that was changed can be told from one that was restored. Tests look at the changing
// commands alone, whose log is emptied by each reading.
std::string package(const std::string& more) {
    return "<ParametersFiscal INN=\"7701234567\" KKTNumber=\"0000000001012345\" "
           "TaxationSystems=\"0,2\" IsOffline=\"true\" IsService=\"true\" SaleAddress=\"Тула\" " +
           more + "/>";
}
// The lists and flags become bit masks in CarriesAllThat1CSaid: the label codes 2 and 5 give 4 +
// 32 = 36, which is 24 in hexadecimal.
const std::string change = package(
    "IsMarking=\"true\" IsExcisable=\"true\" RegistrationReasonCode=\"4\" "
    "RegistrationLabelCodes=\"2,5\"");

class Registration3 : public Device1C {
  protected:
    Registration3() {
        object.Open3();
        object.Params.FormatVersion = 34;
        // Differs from the "Тула" of the packages; the tests of refusal and of a lost answer tell
        // the outcome by it.
        till.set(18, 1, 9, "Москва");
    }
    // Commands that change something.
    std::vector<std::string> made() {
        std::vector<std::string> changes;
        // Reading commands are dropped, so an empty result means that the register was left alone.
        // FF 08, which takes back a registration, is counted as a change.
        for (const std::string& command : device.takeCommands())
            for (const char* start : {"1E", "FF 05", "FF 06", "FF 08", "FF 34", "FF 3D", "FF 3E"})
                if (command.starts_with(start)) changes.push_back(command);
        return changes;
    }
    std::string data() {
        std::string document;
        GetDataKKT(object, document);
        // Every document read this way is checked as XML too, whatever attribute the test is
        // after.
        expectXml(document, folder);
        return document;
    }
};

TEST_F(Registration3, CarriesAllThat1CSaid) {
    device.takeCommands();
    OperationFN(object, 2, change);
    const auto commands = made();
    // Guards the end() - 4 below. Only the last four are compared, for their order matters: fields
    // 21 and 22 are written after FF 05 has begun and before FF 34 completes the registration. In
    // the latter, 05 stands for the taxation systems 0 and 2, 1 + 4.
    ASSERT_GE(commands.size(), 4u);
    EXPECT_THAT(std::vector(commands.end() - 4, commands.end()),
                ElementsAre("FF 05 1E 00 00 00 02", "1E 1E 00 00 00 12 01 00 15 11",
                            "1E 1E 00 00 00 12 01 00 16 24 00 00 00",
                            "FF 34 1E 00 00 00 37 37 30 31 32 33 34 35 36 37 20 20 30 30 30 30 30 "
                            "30 30 30 30 31 30 31 32 33 34 35 20 20 20 20 05 0A 04"));
    const std::string document = data();
    for (const char* attribute :
         {"KKTNumber=\"0000000001012345\"", "INN=\"7701234567\"", "TaxationSystems=\"0,2\"",
          "IsOffline=\"true\"", "IsService=\"true\"", "IsExcisable=\"true\"", "IsMarking=\"true\"",
          "IsEncrypted=\"false\"", "SaleAddress=\"Тула\"", "DocumentNumber=\"2\"",
          "FirmwareVersion=\"01.02.2023\"", "SupportFNPiot=\"true\" />"})
        EXPECT_THAT(document, HasSubstr(attribute));
    // An older format ends with SenderEmail: SupportFNPiot must not appear behind it.
    object.Params.FormatVersion = 30;
    EXPECT_THAT(data(), HasSubstr("SenderEmail=\"\" />"));
}

TEST_F(Registration3, LeavesTheRegisterAsItWasWhenRefused) {
    device.takeCommands();
    device.answer("FF 34", "FF 34 33");
    EXPECT_THAT(failure([&] { OperationFN(object, 2, change); }), StartsWith("51 "));
    // Begun with FF 05, so it has to be taken back, and the fields written meanwhile must return
    // to "Москва", 0 and 0.
    EXPECT_THAT(made(), Contains("FF 08 1E 00 00 00"));
    EXPECT_EQ(till.setting(18, 1, 9) + till.setting(18, 1, 21) + till.setting(18, 1, 22),
              "Москва00");
    // A word for a number, a wrong separator, a code beyond one byte, a letter in the taxpayer's
    // number and a missing node. Each must be found before the first change, as nothing is to be
    // taken back then.
    const std::string wrong[] = {package("AgentTypes=\"банк\""),
                                 package("RegistrationLabelCodes=\"2;5\""),
                                 package("RegistrationReasonCode=\"256\""),
                                 "<ParametersFiscal INN=\"77012345x7\"/>", "<Parameters/>"};
    for (const std::string& document : wrong) {
        EXPECT_NE(failure([&] { OperationFN(object, 1, document); }), "") << document;
        EXPECT_THAT(made(), testing::IsEmpty()) << document;
    }
}

TEST_F(Registration3, IsMadeOnceWhenTheAnswerIsLost) {
    const auto before = till.documents().size();
    // FF 34 is carried out and the line breaks. Here the new address has to stay: putting the old
    // one back would contradict the document just made.
    device.misbehave("FF 34", emulator::Fault::Cut);
    OperationFN(object, 2, change);
    EXPECT_EQ(till.documents().size(), before + 1);
    EXPECT_EQ(device.executed("FF 08"), 0);
    EXPECT_EQ(till.setting(18, 1, 9), "Тула");
}

TEST_F(Registration3, EndsWithTheStorage) {
    // Refused once only, so the second attempt shows that the first left nothing in its way.
    device.answer("FF 3E", "FF 3E 33", 1);
    EXPECT_THAT(failure([&] { OperationFN(object, 3, package("")); }), StartsWith("51 "));
    EXPECT_EQ(device.executed("FF 08"), 1) << "or the till is blocked";
    OperationFN(object, 3, package(""));
    EXPECT_EQ(till.documents().back().form, emulator::Form::Closing);
    device.takeCommands();
    OperationFN(object, 4, package("CashierName=\"Иванова\""));
    // Operation 4 makes a single change.
    EXPECT_EQ(made().size(), 1u) << "the cashier's name";
}

TEST_F(Registration3, IsNotMadeUpWhereThereIsNone) {
    device.answer("FF 09", "FF 09 02");
    // 33 is 32 + 1 and 144 is 128 + 16, four bits in all, matching the four attributes expected to
    // be true. With FF 09 refused, number and date fall back to 0 and 1970.
    till.set(18, 1, 6, "33");
    till.set(18, 1, 21, "144");
    const std::string document = data();
    for (const char* attribute :
         {"TaxationSystems=\"0\"", "DocumentNumber=\"0\"", "DateTime=\"1970-01-01T00:00:00\"",
          "IsEncrypted=\"true\"", "IsOnlineOnly=\"true\"", "IsOffline=\"false\"",
          "IsMarking=\"true\"", "IsVendingMachine=\"true\"", "IsLottery=\"false\""})
        EXPECT_THAT(document, HasSubstr(attribute));
    device.answer("FF 09", "FF 09 08");
    EXPECT_EQ(data(), document) << "a new storage";

    device.takeCommands();
    // From here the data come from the settings. The device must not be asked at all, as the empty
    // log at the end shows.
    object.Params.ODEnabled = true;
    object.Params.ODKKTRNM = "0000000009999999";
    object.Params.ODTaxUSND = true;
    const std::string cloud = data();
    for (const char* attribute : {"KKTNumber=\"0000000009999999\"", "FirmwareVersion=\"\"",
                                  "Fiscal=\"false\"", "TaxationSystems=\"1\""})
        EXPECT_THAT(cloud, HasSubstr(attribute));
    EXPECT_THAT(device.takeCommands(), testing::IsEmpty());
}

}  // namespace
