// A person at the windows of this process: finds controls by the text beside them, as a screen
// reader does, clicks and types through the events of the window system, and reads what is shown.
// What a person could not do, with a control that is hidden, off or covered, is an exception with
// the reason. Lives on the test's thread, not on that of the windows.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class QWidget;

std::string nameOf(const QWidget& widget);  // the text that a person connects with a control

class Person {
  public:
    // Waits until a window with this title stands in front.
    void sees(std::string_view title);
    void waitsFor(const std::function<bool()>& condition);
    void leaves();  // whatever is open

    void clicks(std::string_view control);
    void types(std::string_view text);  // where the focus is; "\n" is Enter, "\t" Tab
    void enters(std::string_view field, std::string_view text);  // over what is there
    void pastes(std::string_view field, std::string_view text);  // over what is there
    void chooses(std::string_view list, std::string_view item);
    void turnsTheWheel(std::string_view control);  // one notch towards the next value

    std::string reads(std::string_view control);  // the text, chosen item or "on" and "off"
    std::vector<std::string> readsList(std::string_view list);  // cells of a row with " | "
    bool isOn(std::string_view control);                        // whether it can be used
    std::string hasFocus();                                     // the control's text
    std::string readsMessage();                                 // and presses its button

    // On the windows' thread, for what has no method here. Returns when the window waits for the
    // person again, which may be in another window that this has opened.
    static void there(const std::function<void()>& action);

  private:
    static QWidget& front();
    static QWidget& find(std::string_view text);
    static void click(QWidget& widget);
};
