#include <Async/Cancellation.h>
#include <Async/Together.h>
#include <Net/Storage/CopyToMultiple.h>

#include <Support/Await.h>

#include <QBuffer>

#include <semaphore>

using namespace TavuNet;

namespace {

/// Remembers the blocks and writes them only when told.
struct SlowDevice : QIODevice {
    explicit SlowDevice(int permits) : permits(permits) { open(WriteOnly); }
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char* data, qint64 size) override {
        permits.acquire();
        blocks << QByteArray(data, size);
        return size;
    }

    std::counting_semaphore<> permits;
    QByteArrayList blocks;
};

}  // namespace

TEST(CopyToMultiple, GivesEveryDestinationTheSameBlocks) {
    QBuffer source;
    source.setData("0123456789");
    source.open(QIODevice::ReadOnly);
    SlowDevice first(9), second(9);
    const auto read = [&](qint64 size) { return Async::RunInBackground([&, size] { return source.read(size); }); };
    Await(CopyToMultipleAsync(read, {&first, &second}, 4));
    EXPECT_EQ(first.blocks, QByteArrayList({"0123", "4567", "89"}));
    EXPECT_EQ(second.blocks, first.blocks);
}

TEST(CopyToMultiple, LetsRunningWritesEndBeforeItFails) {
    const Async::Completion<QByteArray> first, second;
    first.Set("data");
    QList blocks{second.Awaited(), first.Awaited()};
    SlowDevice slow(0);
    const auto copy = CopyToMultipleAsync([&](qint64) { return blocks.takeLast(); }, {&slow});

    const auto failure = Async::First(second.Awaited());
    second.Fail(std::make_exception_ptr(std::runtime_error("cut off")));
    Await(failure);  // the copy has seen it too
    EXPECT_FALSE(copy.IsDone());
    slow.permits.release();
    EXPECT_THROW(Await(copy), std::runtime_error);
    EXPECT_EQ(slow.blocks, QByteArrayList({"data"}));
}
