// Controls as all windows of the driver use them, over Qt's own: long captions wrap, text is never
// markup, and a key that a scanner types presses no button.
#pragma once

#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>
#include <QPixmap>
#include <QPushButton>
#include <string>
#include <string_view>

namespace talvex {

QString toQt(std::string_view utf8);
std::string fromQt(const QString& text);
QString translated(std::string_view source);  // a text of the driver in the person's language

// A label whose lines break where they must.
QLabel* newLabel(std::string_view text);

// Enter presses it only while it has the focus, or when it is its window's default button.
class Button final : public QPushButton {
  public:
    explicit Button(std::string_view caption);

  protected:
    void keyPressEvent(QKeyEvent* event) override;
};

// A check box or radio button, whose caption wraps.
template <class Base>
class Wrapping final : public Base {
  public:
    explicit Wrapping(std::string_view caption);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    int heightForWidth(int width) const override;

  protected:
    bool hitButton(const QPoint& position) const override;
    void paintEvent(QPaintEvent* event) override;

  private:
    int textLeft() const;
    QRect textIn(int width) const;
};

// A field into which only digits can be typed; what is pasted is judged when it is stored.
class DigitsEdit final : public QLineEdit {
  protected:
    void keyPressEvent(QKeyEvent* event) override;
};

QPixmap clearPicture(const QWidget& widget, QSize size);  // as sharp as the widget's screen

// The field shows dots, and the button in it what they hide.
void hideText(QLineEdit& edit);

}  // namespace talvex
