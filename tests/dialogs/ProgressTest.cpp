/*
 * Checks that a person can break off long work begun in a dialog and then go on using that dialog.
 * The work is queued to the thread of the windows, while the test thread plays the person; a
 * promise carries the stop flag from one to the other.
 */
#include <future>

#include "dialogs/WindowHost.h"
#include "dialogs/frame/Progress.h"

using namespace talvex;

namespace {

TEST_F(WindowHost, LetsAPersonStopLongWork) {
    open("AdditionalParams");
    person.sees("Дополнительные параметры");
    std::promise<bool> stopped;
    QMetaObject::invokeMethod(
        qApp,
        [&] {
            auto& window = static_cast<Window&>(*QApplication::activeModalWidget());
            TfmProgress progress(window);
            progress.StartProgress("Чтение таблиц", 1000);
            window.work([&] {
                // Left alone, 1000 steps of 10 ms would last ten seconds, which leaves time for
                // the click.
                for (int i = 0; i < 1000 && !progress.StopFlag; ++i) {
                    progress.StepProgress();
                    std::this_thread::sleep_for(std::chrono::milliseconds(10));
                }
            });
            stopped.set_value(progress.StopFlag);
        },
        Qt::QueuedConnection);
    person.sees("Прогресс операции");
    person.clicks("Отмена");
    EXPECT_TRUE(stopped.get_future().get());
    person.sees("Дополнительные параметры");
    EXPECT_TRUE(person.isOn("OK"));
}

}  // namespace
