#include <Async/Task.h>
#include <Platform/Desktop/Listen.h>

#include <gtest/gtest.h>

#include <QObject>

namespace {

struct Listener : QObject {
    void Hear() { ++heard; }
    int heard = 0;
};

}  // namespace

TEST(Listen, TellsEveryListenerWhateverTheOthersThrow) {
    QStringList failures;
    Async::unobservedFailure = [&](const std::exception_ptr& failure) {
        try {
            std::rethrow_exception(failure);
        } catch (const std::exception& error) {
            failures << error.what();
        }
    };
    QObject sender;
    Listener listener;
    const auto deaf = Platform::Listen(&sender, &QObject::objectNameChanged, &listener,
                                       [](const QString& name) { throw std::runtime_error(name.toStdString()); });
    Platform::Listen(&sender, &QObject::objectNameChanged, &listener, &Listener::Hear);
    Platform::Listen(&sender, &QObject::objectNameChanged, &listener, &Listener::Hear, Qt::SingleShotConnection);
    sender.setObjectName("a");
    EXPECT_EQ(listener.heard, 2);
    EXPECT_EQ(failures, QStringList("a"));

    QObject::disconnect(deaf);
    sender.setObjectName("b");
    EXPECT_EQ(listener.heard, 3);
    EXPECT_EQ(failures, QStringList("a"));
    Async::unobservedFailure = nullptr;
}
