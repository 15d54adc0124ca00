#include "dialogs/frame/Controls.h"

#include <QAction>
#include <QCheckBox>
#include <QKeyEvent>
#include <QPainter>
#include <QRadioButton>
#include <QStyleOptionButton>
#include <QToolButton>

#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr int widestText = 60;  // characters on a line, where there is room

QIcon eye(const QWidget& widget) {
    QPixmap picture = clearPicture(widget, {16, 16});
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(widget.palette().color(QPalette::Text), 1.3));
    painter.drawEllipse(QRectF(1.5, 4, 13, 8));
    painter.setBrush(widget.palette().color(QPalette::Text));
    painter.drawEllipse(QPointF(8, 8), 1.8, 1.8);
    return picture;
}

}  // namespace

QString toQt(std::string_view utf8) {
    return QString::fromUtf8(utf8.data(), static_cast<qsizetype>(utf8.size()));
}
std::string fromQt(const QString& text) { return text.toStdString(); }
QString translated(std::string_view source) { return toQt(GetRes(source)); }

QPixmap clearPicture(const QWidget& widget, QSize size) {
    const qreal ratio = widget.devicePixelRatioF();
    QPixmap picture(size * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    return picture;
}

QLabel* newLabel(std::string_view text) {
    auto* label = new QLabel(translated(text));
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    return label;
}

Button::Button(std::string_view caption) : QPushButton(translated(caption)) {
    setAutoDefault(false);
    if (caption == "...") setFixedWidth(2 * sizeHint().height());
}

void Button::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        click();
    } else {
        QPushButton::keyPressEvent(event);
    }
}

template <class Base>
Wrapping<Base>::Wrapping(std::string_view caption) : Base(translated(caption)) {
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Minimum);
    policy.setHeightForWidth(true);
    this->setSizePolicy(policy);
}

template <class Base>
int Wrapping<Base>::textLeft() const {
    const QStyle& style = *this->style();
    const bool isBox = std::is_same_v<Base, QCheckBox>;
    return style.pixelMetric(isBox ? QStyle::PM_IndicatorWidth
                                   : QStyle::PM_ExclusiveIndicatorWidth) +
           style.pixelMetric(isBox ? QStyle::PM_CheckBoxLabelSpacing
                                   : QStyle::PM_RadioButtonLabelSpacing) +
           2;
}

template <class Base>
QRect Wrapping<Base>::textIn(int width) const {
    const QRect room(textLeft(), 1, std::max(1, width - textLeft()), 10000);
    return this->fontMetrics().boundingRect(room, Qt::TextWordWrap | Qt::AlignLeft, this->text());
}

template <class Base>
QSize Wrapping<Base>::sizeHint() const {
    const int widest = textLeft() + widestText * this->fontMetrics().averageCharWidth();
    const int width = std::min(widest, textIn(10000).right() + 3);
    return {width, heightForWidth(width)};
}

template <class Base>
QSize Wrapping<Base>::minimumSizeHint() const {
    int longestWord = 0;
    for (const QString& word : this->text().split(' '))
        longestWord = std::max(longestWord, this->fontMetrics().horizontalAdvance(word));
    return {textLeft() + longestWord + 3, Base::sizeHint().height()};
}

template <class Base>
int Wrapping<Base>::heightForWidth(int width) const {
    const int line = Base::sizeHint().height();
    return std::max(line, textIn(width).height() + line - this->fontMetrics().height());
}

template <class Base>
bool Wrapping<Base>::hitButton(const QPoint& position) const {
    return this->rect().contains(position);
}

template <class Base>
void Wrapping<Base>::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    QStyleOptionButton option;
    this->initStyleOption(&option);
    const bool hasFocus = option.state & QStyle::State_HasFocus;
    option.text.clear();
    option.state &= ~QStyle::State_HasFocus;
    const int line = Base::sizeHint().height();
    const bool isOneLine = heightForWidth(this->width()) <= line;
    option.rect.setHeight(isOneLine ? this->height() : line);
    this->style()->drawControl(
        std::is_same_v<Base, QCheckBox> ? QStyle::CE_CheckBox : QStyle::CE_RadioButton, &option,
        &painter, this);
    QRect text(textLeft(), 0, this->width() - textLeft(), this->height());
    if (!isOneLine) text.setTop((line - this->fontMetrics().height()) / 2);
    const int alignment =
        Qt::TextWordWrap | Qt::AlignLeft | (isOneLine ? Qt::AlignVCenter : Qt::AlignTop);
    this->style()->drawItemText(&painter, text, alignment, this->palette(), this->isEnabled(),
                                this->text(), QPalette::WindowText);
    if (hasFocus) {
        QStyleOptionFocusRect focus;
        focus.initFrom(this);
        focus.rect = text;
        this->style()->drawPrimitive(QStyle::PE_FrameFocusRect, &focus, &painter, this);
    }
}

template class Wrapping<QCheckBox>;
template class Wrapping<QRadioButton>;

void DigitsEdit::keyPressEvent(QKeyEvent* event) {
    const QString typed = event->text();
    const bool isCharacter = !typed.isEmpty() && typed[0].isPrint();
    const bool isCommand = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier);
    if (isCharacter && !isCommand && (typed[0] < '0' || typed[0] > '9')) return;
    QLineEdit::keyPressEvent(event);
}

void hideText(QLineEdit& edit) {
    edit.setEchoMode(QLineEdit::Password);
    QAction* show = edit.addAction(eye(edit), QLineEdit::TrailingPosition);
    show->setCheckable(true);
    show->setToolTip(translated("Показать пароль"));
    QObject::connect(show, &QAction::toggled, &edit, [&edit](bool isShown) {
        edit.setEchoMode(isShown ? QLineEdit::Normal : QLineEdit::Password);
    });
    for (auto* button : edit.findChildren<QToolButton*>())
        button->setAccessibleName(show->toolTip());
}

}  // namespace talvex
