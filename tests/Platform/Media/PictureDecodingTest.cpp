#include <Platform/Media/PictureDecoding.h>
#include <Support/Await.h>

#include <QBuffer>
#include <QDataStream>
#include <QScopeGuard>
#include <QThreadPool>

using namespace Platform;

namespace {

struct Picture {
    explicit Picture(QSize size, QSize claimed = {}) {
        QImage image(size, QImage::Format_Grayscale8);
        image.fill(Qt::gray);
        file.open(QIODevice::ReadWrite);
        image.save(&file, "jpeg");
        if (claimed.isValid()) {
            file.seek(file.data().indexOf("\xff\xc0") + 5);  // height and width in the frame header
            QDataStream(&file) << quint16(claimed.height()) << quint16(claimed.width());
        }
        file.seek(0);
    }

    QBuffer file;
    QImageReader reader{&file};
};

void Wait(const Picture& picture) { const auto turn = WaitForTurnToDecode(picture.reader); }

}  // namespace

TEST(PictureDecoding, LetsLargePicturesInWhileThereIsRoom) {
    QThreadPool& pool = *QThreadPool::globalInstance();
    const int threads = pool.maxThreadCount();
    const auto restore = qScopeGuard([&] { pool.setMaxThreadCount(threads); });
    pool.setMaxThreadCount(1);
    const Picture huge({8, 8}, {16000, 5000}), other({8, 8}, {15000, 15000}), photo({8, 8}, {4000, 3000}),
        poster({8, 8});
    auto turn = WaitForTurnToDecode(huge.reader);
    Wait(photo);
    Wait(poster);

    std::atomic<bool> isInside = false, hasWorked = false;
    pool.start([&] {
        Wait(other);
        isInside = true;
    });
    pool.start([&] { hasWorked = true; });
    EXPECT_TRUE(Eventually([&] { return hasWorked.load(); })) << "who waits leaves the thread to others";
    EXPECT_FALSE(isInside);
    turn = {};
    EXPECT_TRUE(Eventually([&] { return isInside.load(); }));
    pool.waitForDone();
}

TEST(PictureDecoding, KnowsAFileThatOnlyClaimsToBeAPicture) {
    Picture whole({3000, 2000});
    EXPECT_FALSE(IsPictureMissing(whole.reader));
    QByteArray claim = whole.file.data().left(700);
    QBuffer file(&claim);
    const QImageReader reader(&file);
    EXPECT_EQ(reader.size(), QSize(3000, 2000));
    EXPECT_TRUE(IsPictureMissing(reader));
}
