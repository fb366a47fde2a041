#pragma once

#include <App/Pictures/ShadowProvider.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/ModalDialog.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Support/Await.h>
#include <Support/Pictures.h>
#include <Support/Places.h>

#include <QQmlApplicationEngine>

/// A window with a title bar and a page, each with one button that counts its clicks, and with the layers for popups
/// and dialogs over the page.
class PopupWindow : public testing::Test {
protected:
    void SetUp() override {
        engine.addImportPath(":/qt/qml");
        engine.addImageProvider("shadow", new Tavu::ShadowProvider);
        engine.setInitialProperties(
            {{"host", QVariant::fromValue(host.get())}, {"dialogs", QVariant::fromValue(dialogs.get())}});
        engine.load(QUrl::fromLocalFile(Fixture("popups/Window.qml")));
        ASSERT_FALSE(engine.rootObjects().isEmpty());
        window = qobject_cast<QQuickWindow*>(engine.rootObjects().first());
        ASSERT_TRUE(QTest::qWaitForWindowExposed(window));
        button = window->findChild<QQuickItem*>("page");
        button->forceActiveFocus();
    }

    QQuickItem* Find(const QString& text) { return FindByText(window->contentItem(), text); }
    bool IsShown(const QString& text) { return Find(text) != nullptr; }
    bool IsPageBack() {
        return Eventually([&] { return window->activeFocusItem() == button; });
    }
    /// Waits until nothing lies over the page, closing popups included.
    bool IsPageFree() {
        return Eventually([&] { return host->Popups()->Count() == 0; });
    }

    const Tavu::EventManager events;
    const std::shared_ptr<Tavu::Preferences> preferences =
        Async::Make<Tavu::Preferences>(TavuNet::MediaResolution{1920, 1080});
    const std::shared_ptr<Tavu::PopupHost> host = Async::Make<Tavu::PopupHost>();
    const std::shared_ptr<Tavu::Dialogs> dialogs = Async::Make<Tavu::Dialogs>();
    QQmlApplicationEngine engine;
    QQuickWindow* window = nullptr;
    QQuickItem* button = nullptr;
};
