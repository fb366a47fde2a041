#include <App/Window/AcceleratorDispatcher.h>

#include <QKeyEvent>
#include <QQuickWindow>
#include <QTest>

#include <gtest/gtest.h>

TEST(AcceleratorDispatcher, AsksByPriorityUntilOneTakesTheKey) {
    QQuickWindow window;
    Tavu::AcceleratorDispatcher dispatcher(window);
    std::string asked;
    auto page = std::make_unique<QObject>();
    QObject player;
    const auto observe = [&](QObject* context, int priority, char name, Qt::Key wanted) {
        dispatcher.RegisterAcceleratorKeyActivatedEventsObserver(context, priority,
                                                                 [&, name, wanted](const auto& event) {
                                                                     if (event.type() == QEvent::KeyPress)
                                                                         asked += name;
                                                                     return event.key() == wanted;
                                                                 });
    };
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(&window, key);
        return std::exchange(asked, {});
    };
    observe(&player, 100, 'P', Qt::Key_Space);
    observe(&player, 110, 'I', Qt::Key_Delete);
    observe(page.get(), 10, 'p', Qt::Key_F5);
    EXPECT_EQ(press(Qt::Key_F5), "p");
    EXPECT_EQ(press(Qt::Key_Space), "pP");
    EXPECT_EQ(press(Qt::Key_A), "pPI");
    page.reset();
    EXPECT_EQ(press(Qt::Key_F5), "PI");
}
