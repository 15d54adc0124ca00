// Brings a register into service: resets it, sets its clock and the speed of its port.

#include <QPlainTextEdit>
#include <QTimer>

#include "dialogs/frame/Page.h"
#include "dialogs/frame/Window.h"
#include "dialogs/service/ServiceSteps.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "link/ComPort.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

constexpr int local = 0;         // ConnectionType
constexpr int highestSpeed = 6;  // that every register knows: 115200

class Initialization {
  public:
    void build(Page& page);

  private:
    void clear();
    void showState();
    bool run(const ObjectCalls& calls);  // one command, whose result is shown

    void reset();
    void setSpeed();
    void setClock();
    void showClock();

    Page* page_ = nullptr;
    Setting* password_ = nullptr;
    QWidget *speed_ = nullptr, *clock_ = nullptr;
    QPlainTextEdit* state_ = nullptr;
    QLineEdit* result_ = nullptr;
};

void Initialization::build(Page& page) {
    page_ = &page;
    password_ = &page.add(NumberEdit{
        .name = "edtPassword", .caption = "Пароль:", .place = "Password", .isSecret = true});
    const auto addAction = [&](const char* name, std::string_view caption,
                               void (Initialization::*action)()) {
        QWidget* button = page.addButton(name, caption, [this, action] { (this->*action)(); });
        // A click must not leave the focus there: a scanner's Enter would press it again.
        button->setFocusPolicy(Qt::TabFocus);
        return button;
    };
    QWidget* const reset =
        addAction("btnTechInit", "01. Технологическое обнуление", &Initialization::reset);
    QWidget* const setSpeed =
        addAction("btnSetMaxBaudrate", "02. Установить макс. скорость", &Initialization::setSpeed);
    QWidget* const setClock = addAction("btnSetDateTime", "03. Установить текущие дату и время",
                                        &Initialization::setClock);
    QWidget* const update =
        addAction("btnUpdateState", "Обновить состояние", &Initialization::showState);
    speed_ = page.addNote("lblMaxSpeed", "");
    clock_ = page.addNote("lblDateTime", "");
    state_ = page.addWidget("memState", new QPlainTextEdit(translated("Состояние ФР:")));
    state_->setReadOnly(true);
    state_->setTabChangesFocus(true);
    state_->setAccessibleName(translated("Состояние ФР:"));
    result_ = page.addWidget("edtResult", new QLineEdit);
    result_->setReadOnly(true);
    result_->setAccessibleName(translated("Результат"));
    page.arrange({{password_->widget()},
                  {reset},
                  {setSpeed, speed_},
                  {setClock, clock_},
                  {state_},
                  {update},
                  {result_}});
    page.onLoad([this, setSpeed] {
        setSpeed->setEnabled(page_->driver().Get<int>("ConnectionType") == local);
        page_->setNote(speed_, "");
    });
    auto* timer = new QTimer(state_);
    QObject::connect(timer, &QTimer::timeout, state_, [this] { showClock(); });
    timer->start(std::chrono::seconds(1));
    showClock();
}

void Initialization::showClock() {
    const DateTime t = localNow().time;
    page_->setNote(clock_, Format("%.2d.%.2d.%.4d  %.2d:%.2d:%.2d", t.day, t.month, t.year, t.hour,
                                  t.minute, t.second));
}

void Initialization::clear() {
    result_->clear();
    state_->setPlainText(translated("Состояние ККТ") + ":");
}

void Initialization::showState() {
    std::string text = GetRes("Состояние ККТ") + ":";
    page_->work([&] {
        const auto state =
            page_->driver().Run({Call("GetECRStatus"), Get("ECRMode"), Get("ECRModeDescription"),
                                 Get("ECRAdvancedMode"), Get("ECRAdvancedModeDescription")});
        if (state.code != 0) {
            text += Format("\n%d, %s", state.code, state.text);
            return;
        }
        text += Format("\n%s:\n  %d, %s", GetRes("Режим"), state.value<int>(0),
                       state.value<std::string>(1));
        text += Format("\n%s:\n  %d, %s", GetRes("Подрежим"), state.value<int>(2),
                       state.value<std::string>(3));
    });
    state_->setPlainText(toQt(text));
}

bool Initialization::run(const ObjectCalls& calls) {
    constexpr int wrongSubmode = 114, wrongMode = 115;
    int code = 0;
    std::string text;
    page_->work([&] {
        code = page_->driver().Run(calls).code;
        text = page_->driver().Get<std::string>("ResultCodeDescription");
    });
    result_->setText(toQt(Format(GetRes("Результат: %d, %s "), code, text)));
    if (code == 0 || code == wrongSubmode || code == wrongMode) showState();
    return code == 0;
}

void Initialization::reset() {
    clear();
    if (run({Call("ResetSettings")})) page_->work([this] { page_->driver().Call("Disconnect"); });
}

// The clock is read once, or around midnight the register would be a day behind.
void Initialization::setClock() {
    clear();
    page_->check();
    page_->store();
    const double now = toDate(localNow().time).value_or(0);
    run({Set("Date", now), Call("SetDate")}) && run({Set("Date", now), Call("ConfirmDate")}) &&
        run({Set("Time", now), Call("SetTime")});
}

void Initialization::setSpeed() {
    clear();
    page_->setNote(speed_, "");
    if (!run({Call("Connect")})) return;
    SpeedChange change;
    page_->work([&] { change = SetRegisterSpeed(page_->driver(), highestSpeed); });
    result_->setText(toQt(Format(GetRes("Результат: %d, %s "), change.code, change.text)));
    if (change.isSet)
        page_->setNote(speed_, GetRes("Уст. ") + std::to_string(IntToBaudRate(highestSpeed)));
    showState();
    page_->work([this] {
        page_->driver().Call("SaveParams");
        page_->driver().Call("Disconnect");
    });
}

}  // namespace

void TfmServiceInitialize(Page& page) { page.own<Initialization>().build(page); }

}  // namespace talvex
