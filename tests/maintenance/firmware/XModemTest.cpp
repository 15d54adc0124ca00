// The transfer to a register's boot loader, byte by byte.

#include <gmock/gmock.h>

#include "DeviceEnd.h"
#include "TestFolder.h"
#include "emulator/Firmware.h"
#include "maintenance/firmware/XModem.h"

using namespace talvex;
using emulator::Slip;

namespace {

// The bytes run 0, 1, 2, 4, 5, 7 and so on, and repeat only after 1280. Neighbouring blocks of 128
// therefore differ, and one that is lost, doubled or swapped with the next shows in the image.
Bytes numbers(std::size_t count) {
    Bytes bytes(count);
    for (std::size_t i = 0; i < count; ++i) bytes[i] = static_cast<std::uint8_t>(i * 7 / 5);
    return bytes;
}

class XModem : public testing::Test {
  protected:
    XModem() {
        nameDevice("COM3", device.openTerminal());
        transfer.PortNumber = 3;
        transfer.Timeout = std::chrono::milliseconds(1000);
        transfer.LoaderTimeout = std::chrono::milliseconds(5000);
    }

    // Gives what SendFile throws, or "" when it returns. Its result is dropped here, so a test
    // that must know whether the end was confirmed calls SendFile itself.
    std::string failure(const Bytes& file) try {
        transfer.SendFile(file);
        return "";
    } catch (const std::exception& error) {
        return error.what();
    }

    TestFolder folder;
    emulator::Register device;
    emulator::Firmware firmware{device};
    TXModem transfer;
};

TEST_F(XModem, SaysExactlyThis) {
    // 129 bytes are one block of 128 and a last one of a single byte, which goes out short, not
    // padded: 01 02 FD, the byte 80 and its CRC 91 88.
    Bytes file(0x81);
    for (std::size_t i = 0; i < file.size(); ++i) file[i] = static_cast<std::uint8_t>(i);
    std::vector<int> percents;
    transfer.OnPercent = [&](int percent) { percents.push_back(percent); };
    ASSERT_EQ(failure(file), "");
    EXPECT_EQ(firmware.image(), file);
    EXPECT_THAT(percents, testing::ElementsAre(50, 100));

    std::string said;  // by the host
    std::istringstream lines(device.transcript());
    for (std::string line; std::getline(lines, line);)
        if (line[0] == 'H') said += line.substr(2) + "\n";
    const std::string block = emulator::toHex({file.begin(), file.end() - 1});
    // In the command, 06 counts the bytes from FE to the last 00, and 0B is 06 xor FE xor F3. In a
    // block the third byte is the complement of its number: FE for 01, FD for 02.
    EXPECT_EQ(said, "05\n02 06 FE F3 00 00 00 00 0B\n06\n01 01 FE " + block +
                        " E8 0A\n01 02 FD 80 91 88\n04\n");
}

// A serial line between two pseudo-terminals, on which bytes take their time.
class Cable {
  public:
    Cable(const DeviceEnd& one, const std::string& other)
        : other_(open(other.c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC)),
          thread_([this, one = one.descriptor()](const std::stop_token& stop) {
              applySettings(other_.get(), {});
              while (!stop.stop_requested()) {
                  pass(one, other_.get());
                  pass(other_.get(), one);
              }
          }) {}

  private:
    // Holds back each piece for 2 ms. A failed read gives -1 and counts as nothing to write.
    static void pass(int from, int to) {
        pollfd item = {from, POLLIN, 0};
        if (poll(&item, 1, 1) <= 0) return;
        char bytes[256];
        const ssize_t count = read(from, bytes, sizeof bytes);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        EXPECT_EQ(write(to, bytes, std::max<ssize_t>(count, 0)), std::max<ssize_t>(count, 0));
    }

    // Stands before the thread, so that it is open before the thread uses it, and is closed only
    // after the thread has been stopped and joined.
    Descriptor other_;
    std::jthread thread_;
};

// A program that others have written takes the same transfer, as long as all blocks are whole.
TEST_F(XModem, IsWhatOtherProgramsUnderstand) {
    const Terminal driversEnd("COM4");
    Terminal registersEnd;
    const Cable cable(driversEnd, registersEnd.path());
    transfer.PortNumber = 4;
    // It throws away what comes right behind its answer, and asks for it 6 seconds later.
    transfer.Timeout = transfer.LoaderTimeout = std::chrono::seconds(20);
    const Bytes file = numbers(128 * 50);
    const Path received = folder.path() / "received";
    std::jthread receiver([&] {
        EXPECT_EQ(registersEnd.receive(1), Bytes{0x05});
        registersEnd.send({0x15});
        registersEnd.receive(9);
        // 06 accepts the command. Behind it comes the answer in a frame of its own: 02, the length
        // 2, FE 00 and the check byte, 02 xor FE = FC.
        registersEnd.send({6, 2, 2, 0xFE, 0, 0xFC});
        EXPECT_EQ(registersEnd.receive(1), Bytes{0x06});
        registersEnd.handTo({"/usr/bin/rx", "-q", "-U", "-c", received.string()});
    });
    EXPECT_EQ(failure(file), "");
    receiver.join();
    EXPECT_EQ(readFile(received), file);
}

struct BadLine {
    const char* name;
    char who;      // whose bytes
    int position;  // among those of the transfer itself
    Slip slip;
};

class XModemLine : public XModem, public testing::WithParamInterface<BadLine> {};

// More than 255 blocks, so that their numbers begin again.
TEST_P(XModemLine, LosesNoByteOfTheFile) {
    // These are 257 whole blocks and one of 104 bytes. Block 256 carries the number 00, and the
    // last one is 02 again.
    const Bytes file = numbers(33'000);
    const BadLine& line = GetParam();
    bool isSpoilt = false;
    transfer.OnPercent = [&](int) {
        // Spoils one byte, once, after the first report of progress. From there the host's
        // position 0 is the 01 that opens a block, 1 is its number and 50 lies in its data. The
        // register's position 0 is its answer.
        if (!std::exchange(isSpoilt, true)) device.disturb(line.who, line.position, line.slip);
    };
    ASSERT_EQ(failure(file), "");
    EXPECT_TRUE(firmware.isWhole());
    EXPECT_EQ(firmware.image(), file);
}

INSTANTIATE_TEST_SUITE_P(, XModemLine,
                         testing::Values(BadLine{"Good", 'H', 1'000'000, Slip::None},
                                         BadLine{"DataChanged", 'H', 50, Slip::Changed},
                                         BadLine{"DataLost", 'H', 50, Slip::Missing},
                                         BadLine{"BlockNumberChanged", 'H', 1, Slip::Changed},
                                         BadLine{"BlockUnseen", 'H', 0, Slip::Changed},
                                         BadLine{"AcknowledgementLost", 'R', 0, Slip::Missing},
                                         BadLine{"AcknowledgementChanged", 'R', 0, Slip::Changed}),
                         [](const auto& info) { return std::string(info.param.name); });

// The loader waits longer than the host for an answer, and keeps its old firmware until the end.
TEST_F(XModem, SaysTheEndUntilItIsHeard) {
    transfer.Timeout = std::chrono::milliseconds(200);
    firmware.atEnd(emulator::Firmware::End::Told, 3000);
    const Bytes file = numbers(200);
    for (const char who : {'H', 'R'}) {
        transfer.OnPercent = [&](int percent) {
            // At 100 percent all blocks are through, so the lost byte is the host's 04 or the
            // answer to it. A lost 04 is said again after 200 ms and then answered. After a lost
            // answer the register has restarted, and SendFile returns false instead of throwing.
            if (percent == 100) device.disturb(who, 0, Slip::Missing);
        };
        const bool isTold = transfer.SendFile(file);
        EXPECT_EQ(isTold, who == 'H') << "the register is silent once it restarts";
        EXPECT_EQ(firmware.image(), file);
    }
}

// Line noise or a busy computer may cost a block or an answer. The loader goes on waiting.
TEST_F(XModem, TakesALateAnswer) {
    transfer.Timeout = std::chrono::milliseconds(200);
    constexpr std::uint8_t ack = 0x06, nak = 0x15;
    std::vector<int> numbersHeard;
    device.restartInto([&](emulator::Line& line) {
        line.write({'C'});
        for (const std::uint8_t answer : {nak, ack, ack}) {
            line.read(1000);
            numbersHeard.push_back(line.read(1000));
            // With the two bytes read before, this makes 133: three of heading, 128 of data and
            // two of CRC. The file has 256 bytes because a short block would leave this loop
            // waiting.
            for (int i = 2; i < 133; ++i) line.read(1000);
            std::this_thread::sleep_for(2 * transfer.Timeout);
            line.write({answer});
        }
        EXPECT_EQ(line.read(1000), 0x04);
        line.write({ack});
    });
    EXPECT_EQ(failure(numbers(256)), "");
    EXPECT_THAT(numbersHeard, testing::ElementsAre(1, 1, 2));
}

TEST_F(XModem, EndsWhenNobodyAnswers) {
    transfer.Timeout = std::chrono::milliseconds(50);
    transfer.LoaderTimeout = std::chrono::milliseconds(200);
    device.fallSilent(true);
    EXPECT_EQ(failure(numbers(200)), "Нет связи");
    EXPECT_FALSE(transfer.IsLoaderEntered());
    device.fallSilent(false);

    // This loader is entered but never asks for the first block, so the second wait fails, with
    // another message. IsLoaderEntered tells the two failures apart.
    device.restartInto([](emulator::Line& line) { line.read(1000); });
    EXPECT_EQ(failure(numbers(200)), "Не удается установить связь по XModem");
    EXPECT_TRUE(transfer.IsLoaderEntered());
}

// 1000 bytes would make eight blocks. Stopping at exactly two shows that OnCancel is asked before
// the third is reported.
TEST_F(XModem, CanBeCancelledBetweenBlocks) {
    int blocks = 0;
    transfer.OnPercent = [&](int) { ++blocks; };
    transfer.OnCancel = [&] { return blocks == 2; };
    EXPECT_EQ(failure(numbers(1000)), "Operation aborted");
    EXPECT_EQ(blocks, 2);
}

}  // namespace
