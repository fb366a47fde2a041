#include <App/Window/Shortcuts.h>
#include <Support/Await.h>

#include <QKeyEvent>
#include <QQmlApplicationEngine>
#include <QQuickItem>
#include <QQuickWindow>
#include <QTest>

TEST(Shortcuts, RestWhereKeysMeanSomethingElse) {
    QQmlApplicationEngine engine;
    engine.loadData(R"(
        import QtQuick
        import QtQuick.Controls.Basic
        ApplicationWindow {
            id: window
            property bool hasForeignControls: true
            width: 400; height: 500; visible: true
            function open(name) {
                if (name === "list") box.popup.open()
                else { box.popup.close(); menu.open() }
            }
            Column {
                Button { objectName: "button" }
                TextField { objectName: "text" }
                TextField { objectName: "password"; echoMode: TextInput.Password }
                Slider { objectName: "slider" }
                ComboBox { id: box; objectName: "closed list"; model: 3 }
            }
            Menu { id: menu; focus: true; MenuItem { text: "Play" } }
        })");
    auto* window = qobject_cast<QQuickWindow*>(engine.rootObjects().value(0));
    ASSERT_TRUE(window && QTest::qWaitForWindowExposed(window));
    const QKeyEvent letter(QEvent::KeyPress, Qt::Key_S, {}, "s");
    const QKeyEvent back(QEvent::KeyPress, Qt::Key_Left, Qt::AltModifier);
    EXPECT_TRUE(Tavu::IsIntendedAsShortcut(letter, nullptr));

    const struct {
        const char* focus;
        bool isShortcut;
    } cases[] = {{"button", true}, {"text", false}, {"password", false}, {"slider", true}, {"closed list", true}};
    for (const auto& [focus, isShortcut] : cases) {
        auto* item = window->findChild<QQuickItem*>(focus);
        ASSERT_TRUE(item) << focus;
        item->forceActiveFocus();
        EXPECT_EQ(Tavu::IsIntendedAsShortcut(letter, window->activeFocusItem()), isShortcut) << focus;
        EXPECT_TRUE(Tavu::IsIntendedAsShortcut(back, window->activeFocusItem())) << focus;
    }
    for (const char* name : {"list", "menu"}) {
        QMetaObject::invokeMethod(window, "open", Q_ARG(QVariant, QString(name)));
        EXPECT_TRUE(Eventually([&] { return !Tavu::IsIntendedAsShortcut(back, window->activeFocusItem()); })) << name;
    }
}
