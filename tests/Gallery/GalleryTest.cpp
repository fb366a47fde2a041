#include "GalleryWindow.h"

#include <Support/Await.h>
#include <Support/Pictures.h>

class Gallery : public testing::Test, protected GalleryWindow {
protected:
    void SetUp() override {
        Await(opening);
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    }
};

TEST_F(Gallery, ShowsEveryFamilyOfControls) {
    for (const QString& page : window.property("pages").toStringList()) {
        window.setProperty("page", page);
        QTest::qWait(1500);
        TakePicture(window, "gallery-" + page.toLower());
    }
}
