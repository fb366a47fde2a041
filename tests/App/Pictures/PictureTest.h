#pragma once

#include <App/Pictures/PictureStore.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Servers/OpenServer.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickView>
#include <QUrlQuery>

/// A server with pictures, and what is needed to show them.
class PictureTest : public testing::Test {
protected:
    PictureTest() { Await(Tavu::OpenServerAsync(server.Url().toString(), {})); }

    /// Each number is a different picture for the application, although the server sends the same one.
    static QString Key(int number) {
        const QString address = "/library/pictures/posters/amber.jpg?" + QString::number(number);
        return Tavu::TranscodedImageSource{TavuNet::TavuClient::FromPrimaryServer()->DeviceId(), address}.Key();
    }

    std::shared_ptr<Tavu::PictureStore> MakeStore() {
        return Async::Make<Tavu::PictureStore>(thread, Tavu::PictureFiles(folder.path()));
    }

    /// The pictures that the server was asked to scale, such as "7 at 200x300".
    QStringList Asked() const {
        QStringList asked;
        for (const auto& request : server.Log("/photo/:/transcode")) {
            const QUrlQuery query(QUrl::fromEncoded(request.target));
            asked << QString("%1 at %2x%3")
                         .arg(query.queryItemValue("url", QUrl::FullyDecoded).section('?', 1).section('&', 0, 0),
                              query.queryItemValue("width"), query.queryItemValue("height"));
        }
        return asked;
    }

    const QTemporaryDir folder;
    TavuNet::TavuServerManager serverManager;
    StandIn::MediaServer server;
    Async::ServiceThread thread{"Pictures"};
};

/// A window that shows an item of the application's QML module.
class PictureWindow {
public:
    explicit PictureWindow(const QByteArray& qml) {
        engine_.addImportPath(":/qt/qml");
        component_.setData("import QtQuick\nimport Tavu.App\n" + qml, QUrl("qrc:/Test.qml"));
        window.setContent({}, &component_, component_.create());
        EXPECT_TRUE(window.rootObject()) << qPrintable(component_.errorString());
        window.resize(600, 600);
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowExposed(&window));
    }

    /// The software renderer deletes the textures of destroyed items only when it draws again.
    ~PictureWindow() {
        window.setContent({}, nullptr, nullptr);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        window.grabWindow();
    }

    QQuickItem& operator*() const { return *window.rootObject(); }
    QQuickItem* operator->() const { return window.rootObject(); }

private:
    QQmlEngine engine_;
    QQmlComponent component_{&engine_};

public:
    QQuickView window{&engine_, nullptr};
};
