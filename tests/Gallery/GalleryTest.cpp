#include <App/UserInterface.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

TEST(Gallery, ShowsEveryFamilyOfControls) {
    const Tavu::UserInterface gallery(QUrl("qrc:/qt/qml/Gallery/Gallery.qml"));
    QQuickWindow& window = gallery.Window();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    for (const QString& page : window.property("pages").toStringList()) {
        window.setProperty("page", page);
        TakePicture(window, "gallery-" + page.toLower());
    }
}
