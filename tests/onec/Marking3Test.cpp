// Marked goods of standards 3.x: checked, decided upon, and sold.

#include "onec/DeviceFixture.h"
#include "onec/device/Printing1C.h"
#include "onec/receipts/Marking3.h"
#include "onec/receipts/Receipts3.h"

using namespace talvex::standard3;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// Drives the calls of standard 3 directly and looks at both sides: the answer for 1C and the bytes
// that reach the register. The opening of the shift is taken off the list of commands, so a test
// sees just what it caused itself.
class Marking3 : public Device1C {
  protected:
    Marking3() {
        object.Open3();
        call([&] { printing::OpenShift(object); });
        device.takeCommands();
    }

    // The result starts as "none", which shows whether RequestKM wrote an answer or left the
    // string alone. The GUID and the code are the same for every request, so a later one concerns
    // the same piece.
    std::string request(const std::string& attributes = "PlannedStatus=\"1\"") {
        std::string result = "none";
        RequestKM(object,
                  "<RequestKM GUID=\"g\" MarkingCode=\"MDEyMzQ1Njc4OQ==\" " + attributes + "/>",
                  result);
        return result;
    }
    // Puts the status in front of the text, so that one matcher can look at both: "0 " is a
    // finished check, "2 " a failed one.
    std::string found() {
        std::string result;
        int status = -1;
        GetProcessingKMResult(object, result, status);
        return std::to_string(status) + " " + result;
    }
    // Takes the whole list and keeps the matching part. Commands that don't match are gone as
    // well, and a second call sees only what came later.
    std::vector<std::string> sent(const std::string& start) {
        std::vector<std::string> commands = device.takeCommands();
        std::erase_if(commands, [&](const auto& command) { return !command.starts_with(start); });
        return commands;
    }
    // Earlier commands are dropped first, so the result belongs to this sale alone.
    std::vector<std::string> sell() {
        std::string answer;
        device.takeCommands();
        const char* package =
            "<CheckPackage><Parameters OperationType=\"1\" TaxationSystem=\"0\"/>"
            "<Positions><FiscalString Name=\"A\" Quantity=\"1\" PriceWithDiscount=\"1\" "
            "AmountWithDiscount=\"1\" VATRate=\"none\" MarkingCode=\"MDEyMzQ1Njc4OQ==\">"
            "<GoodCodeData EAN8=\"MTIz\"/></FiscalString></Positions><Payments Cash=\"1\" "
            "ElectronicPayment=\"0\" PrePayment=\"0\" PostPayment=\"0\" Barter=\"0\"/>"
            "</CheckPackage>";
        call([&] { ProcessCheck(object, false, package, answer); });
        return device.takeCommands();
    }
};

TEST_F(Marking3, IsCheckedBeforeTheSale) {
    device.answer("FF 61", "FF 61 00 03 00 02 07 00 0F 3D 08 01 00 01");
    EXPECT_THAT(request(), HasSubstr("Checking=\"true\" CheckingResult=\"true\""));
    EXPECT_THAT(sent("FF"),
                ElementsAre("FF 61 1E 00 00 00 01 00 0A 00 30 31 32 33 34 35 36 37 38 39"));
    // Asked twice, because reading the result must not use it up.
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(found(),
                    testing::AllOf(StartsWith("0 "),
                                   HasSubstr("GUID=\"g\" Result=\"true\" ResultCode=\"15\" "
                                             "StatusInfo=\"1\" HandleCode=\"0\"")));
    device.answer("FF 69", "FF 69 00 0F");
    // The values are reversed on the way: 0, for sale, goes out as 01, and 1, a refusal, as 00.
    ConfirmKM(object, "g", 0);
    ConfirmKM(object, "g", 1);
    EXPECT_THAT(sent("FF 69"), ElementsAre("FF 69 1E 00 00 00 01", "FF 69 1E 00 00 00 00"));

    const auto commands = sell();
    // After a check the code is sent without anything behind it. Contains compares whole commands,
    // so the form with a final FF would not pass here.
    EXPECT_THAT(commands, Contains("FF 67 1E 00 00 00 0A 30 31 32 33 34 35 36 37 38 39"));
    EXPECT_THAT(commands, Contains("FF 4D 1E 00 00 00 14 05 03 00 31 32 33"));

    device.answer("FF 61", "FF 61 00 03 00 02 04 00 0F 3D 08");  // cut off
    EXPECT_THAT(request(), HasSubstr("CheckingResult=\"true\""));
    EXPECT_THAT(found(), testing::Not(HasSubstr("StatusInfo")));
    device.answer("FF 61", "FF 61 00 01 00 02 00");  // wrong, and the server says nothing
    EXPECT_THAT(request(), HasSubstr("CheckingResult=\"false\""));
    EXPECT_THAT(found(), testing::AllOf(StartsWith("2 "), HasSubstr("Result=\"false\"")));
    // An error of the register, 33h, reaches the caller as 51. The result found afterwards has an
    // empty GUID, so the piece can't pass for checked on the strength of an earlier answer.
    device.answer("FF 61", "FF 61 33");
    EXPECT_THAT(failure([&] { request(); }), StartsWith("51 "));
    EXPECT_THAT(found(), HasSubstr("GUID=\"\" Result=\"false\"")) << "not the answer before";
}

// A piece announced with NotSendToServer costs no command until the sale, where FF behind the code
// marks it as unchecked. A new registration session or a real check of the same code takes that
// mark away again.
TEST_F(Marking3, IsSoldWithoutACheckWhereAnnounced) {
    const std::string code = "FF 67 1E 00 00 00 0A 30 31 32 33 34 35 36 37 38 39";
    EXPECT_EQ(request("PlannedStatus=\"1\" NotSendToServer=\"true\""), "none");
    EXPECT_THAT(found(), StartsWith("0 "));
    ConfirmKM(object, "g", 0);
    EXPECT_THAT(device.takeCommands(), IsEmpty());
    EXPECT_THAT(sell(), Contains(code + " FF"));
    // Starting a session forgets the announcement, so the same sale now sends the code without FF.
    OpenSessionRegistrationKM(object);
    EXPECT_THAT(sell(), Contains(code));

    request("PlannedStatus=\"1\" NotSendToServer=\"true\"");
    request();
    EXPECT_THAT(sell(), Contains(code)) << "checked after all";
}

// With either parameter set, the request leaves its answer alone and the register hears nothing.
// Asking for the result is an error then, because no check was ever made.
TEST_F(Marking3, IsNobodysBusinessWithoutARegister) {
    object.Params.KgKKTEnabled = true;
    EXPECT_EQ(request(), "none");
    ConfirmKM(object, "g", 0);
    // Replaces the whole set of parameters, so the setting tried before goes back to its default
    // and ODEnabled is tested by itself.
    object.Params = {.ODEnabled = true};
    EXPECT_EQ(failure([&] { found(); }), "Не была произведена проверка КМ");
    EXPECT_THAT(device.takeCommands(), IsEmpty());
}

}  // namespace
