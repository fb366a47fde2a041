#include <Net/Tools/DelegateCommand.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(DelegateCommand, CanWhatItsOwnerAllows) {
    int played = 0;
    bool isLoaded = false;
    DelegateCommand play([&] { ++played; }, [&] { return isLoaded; });
    EXPECT_FALSE(play.property("canExecute").toBool());
    isLoaded = true;
    EXPECT_TRUE(play.property("canExecute").toBool());
    EXPECT_TRUE(QMetaObject::invokeMethod(&play, "Execute"));  // as QML does
    EXPECT_EQ(played, 1);
}

TEST(DelegateCommand, ConvertsItsParameterOrDoesNothing) {
    QList<int> rated;
    DelegateCommandOf<int> rate([&](int stars) { rated << stars; });
    EXPECT_TRUE(rate.CanExecute());
    rate.Execute(4);
    rate.Execute("5");
    rate.Execute("many");
    rate.Execute();
    EXPECT_EQ(rated, QList<int>({4, 5}));

    QObject row;
    QList<QObject*> deleted;
    DelegateCommandOf<DelegateCommand*> remove([&](DelegateCommand* item) { deleted << item; });
    remove.Execute(QVariant::fromValue<QObject*>(&rate));
    remove.Execute(QVariant::fromValue<QObject*>(&row));
    EXPECT_EQ(deleted, QList<QObject*>({&rate}));
}
