// How a register exchanges data on each of its interfaces: a person reads that, changes it, and
// changes the register's protocol. The connection of the driver follows only what the register has
// taken, or the shop would not reach it next morning.

#include <fmt/format.h>

#include <QHBoxLayout>
#include <algorithm>

#include "dialogs/connection/Answers.h"
#include "dialogs/connection/LinkFields.h"
#include "dialogs/connection/SelectTCPPort.h"
#include "dialogs/frame/Window.h"
#include "foundation/BinUtils.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"

namespace talvex {

namespace {

constexpr int network = 128;        // the interface whose only parameter is a port
constexpr int leastTimeout = 1000;  // ms, that a register takes

// A copy of the fields, taken on the window's thread, so that a job can use the values without
// touching a control.
struct Exchange {
    int interface, baudRate, timeout, tcpPort;
};

// The handlers take what they need from the fields first, then talk to the register inside work(),
// and show the outcome in result_ when that has ended. Reading, writing and changing the protocol
// go through connected(); testConnection() makes a run of its own, because its trial values must
// already hold when it connects.
class TfmExchangeParams final : public Window {
  public:
    TfmExchangeParams(Driver& driver, QWidget* owner);

  private:
    void describe(Page& page);
    void followInterface();
    Exchange entered();  // throws when it cannot be right

    // With the port locked for this driver. Gives the answer of the calls, or why there was no
    // connection.
    ObjectAnswer connected(const ObjectCalls& calls);
    void testConnection();
    void read();
    void write();
    void changeProtocol();
    void keepAnswering(const char* property, int first, int second, int otherwise);
    void showResult(const ObjectAnswer& answer);

    // Assigned by describe(), which page_ gets as its builder; before that has run they hold
    // nothing usable.
    Setting *interface_, *baudRate_, *timeout_, *tcpPort_, *protocol_;
    QWidget* selectPort_;
    Page page_;
    QLineEdit* result_ = new QLineEdit;
};

TfmExchangeParams::TfmExchangeParams(Driver& driver, QWidget* owner)
    : Window(driver, "Установка параметров обмена", owner),
      page_(*this, [this](Page& page) { describe(page); }) {
    result_->setObjectName("edtResult");
    result_->setReadOnly(true);
    result_->setAccessibleName(translated("Результат"));
    auto* column = new QVBoxLayout(this);
    column->addWidget(page_.widget());
    column->addWidget(result_);
    column->addWidget(newButton("btnOk", "Закрыть", [this] { accept(); }), 0, Qt::AlignRight);
    // With guard a driver that fails here gives a message, and the window still opens.
    guard([this] { page_.load(); });
}

void TfmExchangeParams::describe(Page& page) {
    interface_ = &page.add(DropDownList{"cbPortNumber", "Интерфейс:", "PortNumber", {}});
    // Set apart from the list's creation because the entries carry numbers of their own: TCP is
    // 128, not its position, 4.
    interface_->setItems(
        {{"RS-232", 0}, {"Bluetooth", 1}, {"USB", 2}, {"Wi-Fi", 3}, {"TCP", network}});
    baudRate_ = &addBaudRate(page);
    timeout_ = &addTimeout(page);
    tcpPort_ = &page.add(
        NumberEdit{.name = "edtTCPPort", .caption = "Порт TCP (код):", .place = "TCPPort"});
    selectPort_ = addPortSelection(page, *tcpPort_);
    QWidget* const test =
        page.addButton("btnCheckConnection", "Проверка связи", [this] { testConnection(); });
    QWidget* const read = page.addButton("btnReadExchangeParams", "Прочитать параметры обмена",
                                         [this] { this->read(); });
    QWidget* const write = page.addButton("btnSetExchangeParams", "Установить параметры обмена",
                                          [this] { this->write(); });
    protocol_ = &addProtocolType(page);
    QWidget* const change = page.addButton(
        "btnChangeProtocol", "Переключить протокол обмена", [this] { changeProtocol(); },
        "Переключение протокола нижнего уровня\n(для моделей ФР, поддерживающих обмен\nпо "
        "протоколу "
        "ККТ 2.0)");
    page.arrange({{interface_->widget()},
                  {baudRate_->widget()},
                  {timeout_->widget()},
                  {tcpPort_->widget(), selectPort_},
                  {test},
                  {read},
                  {write},
                  {protocol_->widget()},
                  {change}});
    // Attached after all the fields are made, since followInterface() uses four of them.
    interface_->onChange([this] { followInterface(); });
}

// A network connection has a port but no baud rate or timeout to set; the others have it the other
// way round. So 128 turns the port and its selection on and the other two off, and 0 does the
// reverse.
void TfmExchangeParams::followInterface() {
    const bool isNetwork = interface_->number() == network;
    for (QWidget* widget : {tcpPort_->widget(), selectPort_}) widget->setEnabled(isNetwork);
    for (Setting* setting : {baudRate_, timeout_}) setting->widget()->setEnabled(!isNetwork);
}

Exchange TfmExchangeParams::entered() {
    page_.check();
    // The list may have nothing chosen, and then there is no number to go by.
    if (!interface_->value()) throw std::runtime_error(GetRes("Не выбран интерфейс"));
    Exchange given = {interface_->number(), baudRate_->number(), timeout_->number(),
                      tcpPort_->number()};
    // On the network the timeout field is off, so the person could not correct it: 500 is quietly
    // raised to 1000, and 3000 stays. On the other interfaces 500 is turned down with the focus
    // put in the field, and 1000 is the least that passes.
    if (given.interface == network) {
        given.timeout = std::max(given.timeout, leastTimeout);
    } else if (given.timeout < leastTimeout) {
        timeout_->widget()->setFocus();
        throw std::runtime_error(GetRes("Некорректное значение таймаута (<1000)"));
    }
    return given;
}

ObjectAnswer TfmExchangeParams::connected(const ObjectCalls& calls) {
    ObjectAnswer answer;
    // The job may write to the local answer, because work() returns only after the job has ended.
    work([&] {
        answer = driver().Run({Call("LockPort"), Call("Connect")});
        // The calls go out only over a connection that stands; otherwise the answer still tells
        // why there is none.
        if (answer.code == 0) answer = driver().Run(calls);
        // These two follow a failed answer as well, so that the port does not stay locked for
        // others. What they return is not looked at, so the answer shown is that of the calls.
        driver().Call("Disconnect");
        driver().Call("UnlockPort");
    });
    return answer;
}

void TfmExchangeParams::showResult(const ObjectAnswer& answer) {
    // Code 0 is success. Otherwise the code and the driver's text are shown: 5 and "abc" give
    // "Результат: Ошибка (5, abc)".
    result_->setText(toQt(answer.code == 0
                              ? "Результат: Успешно"
                              : Format("Результат: Ошибка (%d, %s)", answer.code, answer.text)));
}

// At the values that are entered, without keeping them.
void TfmExchangeParams::testConnection() {
    // Taken before the job, so that a wrong entry throws before the port is locked.
    const Exchange given = entered();
    ObjectAnswer answer;
    work([&] {
        // Each Keep stands before the Set of the same property, so what is kept is the driver's
        // own value and not the one on trial. Connect belongs to the same run, while the trial
        // values hold.
        answer = driver().Run({Keep("BaudRate"), Keep("Timeout"), Keep("TCPPort"),
                               Set("BaudRate", given.baudRate), Set("Timeout", given.timeout),
                               Set("TCPPort", given.tcpPort), Call("LockPort"), Call("Connect"),
                               Get("UDescription"), Get("SerialNumber")});
        driver().Call("UnlockPort");
        driver().Call("Disconnect");
    });
    if (answer.code != 0) return showResult(answer);
    // The values come in the order of the two Gets. The description loses its trailing blanks:
    // "ABC  " and "0012" show as "ABC № 0012".
    result_->setText(toQt(
        Format("%s № %s", trimRight(answer.value<std::string>(0)), answer.value<std::string>(1))));
}

void TfmExchangeParams::read() {
    const int interface = interface_->number();
    if (interface == network) {
        // The driver makes nothing of this answer, whose first byte stands for the port.
        const std::string password = StrToHex(IntToBin(driver().Get<int>("Password"), 4));
        // The message is written as hex text: 15, the four bytes of the password, and 80, which is
        // 128, the number of the network interface. Both properties used for it are kept, so other
        // users of the driver find them as they were.
        const auto answer =
            connected({Keep("BinaryConversion"), Keep("TransferBytes"), Set("BinaryConversion", 1),
                       Set("TransferBytes", "15 " + password + " 80"), Call("ExchangeBytes"),
                       Get("TransferBytes")});
        if (answer.code == 0) {
            const Bytes bytes = HexToStr(answer.value<std::string>(0));
            // The port is in the third byte, in a coded form. A shorter answer leaves the field as
            // it is.
            if (bytes.size() > 2) tcpPort_->show(Variant(LONG{DecodeTCPPort(bytes[2])}));
        }
        return showResult(answer);
    }
    const auto answer =
        connected({Keep("BaudRate"), Keep("Timeout"), Keep("TCPPort"), Set("PortNumber", interface),
                   Call("GetExchangeParam"), Get("BaudRate"), Get("Timeout"), Get("TCPPort")});
    if (answer.code == 0) {
        // In the order of the Gets above. What was read goes into the fields only; the driver's
        // own connection values were kept, so it still reaches the register as before.
        baudRate_->show(answer.values[0]);
        timeout_->show(answer.values[1]);
        tcpPort_->show(answer.values[2]);
    }
    showResult(answer);
}

// Nobody knows which interface of the register this connection is, nor what became of a command
// whose answer was lost: the value at which it answers counts.
void TfmExchangeParams::keepAnswering(const char* property, int first, int second, int otherwise) {
    // Tries the first value, then the second, and stops at the one that gets an answer. Callers
    // put the likelier one first; the last argument is for when neither answers.
    work([&] {
        if (AnswersAt(driver(), property, first) || AnswersAt(driver(), property, second)) return;
        driver().Set(property, otherwise);
    });
}

void TfmExchangeParams::write() {
    const Exchange given = entered();
    // The register stores the port in a coded form that cannot hold every number, so the port must
    // come back unchanged from coding and decoding. The comparison is with the number as entered:
    // 73314 would be cut to 7778 by the cast and is therefore refused.
    if (given.interface == network &&
        DecodeTCPPort(EncodeTCPPort(static_cast<std::uint16_t>(given.tcpPort))) != given.tcpPort) {
        tcpPort_->widget()->setFocus();
        throw std::runtime_error(GetRes("ККТ не может использовать этот порт TCP"));
    }
    // Of the values sent, only this one decides whether the register can still be reached
    // afterwards: the port on the network, the baud rate elsewhere.
    const char* const changed = given.interface == network ? "TCPPort" : "BaudRate";
    const int wanted = given.interface == network ? given.tcpPort : given.baudRate;
    // The value the driver has been using, to go back to if the new one gets no answer.
    const int before = driver().Get<int>(changed);
    const auto answer = connected({Keep("BaudRate"), Keep("Timeout"), Keep("TCPPort"),
                                   Set("PortNumber", given.interface),
                                   Set("BaudRate", given.baudRate), Set("Timeout", given.timeout),
                                   Set("TCPPort", given.tcpPort), Call("SetExchangeParam")});
    // A refused command has changed nothing, and an equal value needs no search. Say the baud rate
    // goes from 1 to 6: after a success 6 is tried, then 1, and if neither answers 6 is set. After
    // a lost answer the order is the same, but 1 is set in the end.
    if (!IsRefused(answer.code) && wanted != before)
        keepAnswering(changed, wanted, before, answer.code == 0 ? wanted : before);
    // Shows what the driver ended up with, which is the old rate if the register answers only at
    // that one.
    if (given.interface != network) baudRate_->show(Variant(LONG{driver().Get<int>("BaudRate")}));
    showResult(answer);
}

void TfmExchangeParams::changeProtocol() {
    // Read before the calls below replace it. ProtocolType has no Keep there, so after a success
    // the driver stays with the new protocol.
    const int before = driver().Get<int>("ProtocolType");
    const auto answer =
        connected({Set("ProtocolType", protocol_->number()), Call("ChangeProtocol")});
    // After a failure the old protocol is the likelier one: going from 0 to 1, 0 is tried first,
    // then 1, in case the register did switch and only its answer was lost. If neither answers, 0
    // is set again.
    if (answer.code != 0) keepAnswering("ProtocolType", before, protocol_->number(), before);
    showResult(answer);
}

}  // namespace

void ShowExchangeParams(Driver& driver, QWidget* owner) { TfmExchangeParams(driver, owner).run(); }

}  // namespace talvex
