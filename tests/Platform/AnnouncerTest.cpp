#include <Async/Task.h>
#include <Platform/Desktop/Announcer.h>

#include <gtest/gtest.h>

#include <QObject>

namespace {

struct Bell : QObject, Platform::Announcer {};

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
    Bell bell;
    Listener listener;
    QObject::connect(&bell, &QObject::objectNameChanged, [] { throw std::runtime_error("deaf"); });
    QObject::connect(&bell, &QObject::objectNameChanged, &listener, &Listener::Hear, Qt::UniqueConnection);
    QObject::connect(&bell, &QObject::objectNameChanged, &listener, &Listener::Hear, Qt::UniqueConnection);
    bell.setObjectName("a");
    EXPECT_EQ(listener.heard, 1);
    EXPECT_EQ(failures, QStringList("deaf"));

    QObject::disconnect(&bell, &QObject::objectNameChanged, &listener, &Listener::Hear);
    bell.setObjectName("b");
    EXPECT_EQ(listener.heard, 1);
    Async::unobservedFailure = nullptr;
}
