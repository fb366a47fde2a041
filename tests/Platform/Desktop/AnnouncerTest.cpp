#include <Async/Task.h>
#include <Platform/Desktop/Announcer.h>

#include <gtest/gtest.h>

#include <QObject>

namespace {

struct Sender : QObject, Platform::Announcer {};

struct Listener : QObject {
    void Hear() { ++heard; }
    int heard = 0;
};

}  // namespace

TEST(Announcer, TellsEveryListenerWhateverTheOthersThrow) {
    QStringList failures;
    Async::unobservedFailure = [&](const std::exception_ptr& failure) {
        try {
            std::rethrow_exception(failure);
        } catch (const std::exception& error) {
            failures << error.what();
        }
    };
    Sender sender;
    Listener listener;
    QObject::connect(&sender, &QObject::objectNameChanged, [] { throw std::runtime_error("deaf"); });
    QObject::connect(&sender, &QObject::objectNameChanged, &listener, &Listener::Hear, Qt::UniqueConnection);
    QObject::connect(&sender, &QObject::objectNameChanged, &listener, &Listener::Hear, Qt::UniqueConnection);
    sender.setObjectName("a");
    EXPECT_EQ(listener.heard, 1);
    EXPECT_EQ(failures, QStringList("deaf"));

    QObject::disconnect(&sender, &QObject::objectNameChanged, &listener, &Listener::Hear);
    sender.setObjectName("b");
    EXPECT_EQ(listener.heard, 1);
    Async::unobservedFailure = nullptr;
}
