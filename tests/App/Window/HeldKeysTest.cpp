#include <App/Window/HeldKeys.h>

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QKeyEvent>
#include <QWindow>

using namespace Tavu;

namespace {

struct Listener : QWindow {
    void keyPressEvent(QKeyEvent* event) override { presses += event->isAutoRepeat() ? "repeated " : "new "; }

    std::string presses;
};

}  // namespace

TEST(HeldKeysTest, KnowsRepetitionsThatQtTakesForNewPresses) {
    Listener window;
    const HeldKeys keys(window);
    const auto send = [&](QEvent::Type type, quint64 time, quint32 scanCode = 114) {
        QKeyEvent event(type, Qt::Key_Right, {}, scanCode, 0, 0);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(&window, &event);
    };
    send(QEvent::KeyPress, 1000);
    send(QEvent::KeyRelease, 1660);
    send(QEvent::KeyPress, 1660);
    send(QEvent::KeyRelease, 1700);
    send(QEvent::KeyPress, 1760);
    send(QEvent::KeyRelease, 1800);
    send(QEvent::KeyPress, 1800, 113);
    for (int digit = 0; digit < 2; ++digit) {  // a PIN, entered by a screen reader
        send(QEvent::KeyPress, 0);
        send(QEvent::KeyRelease, 0);
    }
    EXPECT_EQ(window.presses, "new repeated new new new new ");
}
