#include <Net/Account/MyTavuAccount.h>

#include <gtest/gtest.h>

#include <QBuffer>

using TavuNet::MyTavuAccount;

namespace {

// SHA-256 of "4711tom-1"
constexpr auto pinHash = "80ABDDFDF9A6AE91BA53F9B668176F5F1EBEB16082FF9792A808CD86A55990CB";

MyTavuAccount Tom() {
    return {.userName = "tom", .accessToken = "tom-1", .id = 1002, .isInHome = true, .pinHash = pinHash};
}

bool TryUnlock(MyTavuAccount& account, const QString& pin) {
    return account.TryUnlockMyTavuAccountWithPinHash(account.HashPin(pin));
}

}  // namespace

TEST(MyTavuAccount, OpensForItsOwnPinAlone) {
    MyTavuAccount tom = Tom();
    EXPECT_TRUE(TryUnlock(tom, "0000")) << "nothing to open";
    tom.Lock();
    EXPECT_FALSE(TryUnlock(tom, "0000"));
    EXPECT_FALSE(TryUnlock(tom, ""));
    EXPECT_THROW(TryUnlock(tom, "47110"), std::invalid_argument);
    EXPECT_TRUE(tom.isLocked);
    EXPECT_EQ(tom, Tom()) << "a locked user is the same user";
    EXPECT_TRUE(TryUnlock(tom, "4711"));
    EXPECT_FALSE(tom.isLocked);
    tom.Lock();
    EXPECT_TRUE(tom.TryUnlockMyTavuAccountWithPinHash(QString(pinHash).toLower()));

    MyTavuAccount mia{.accessToken = "mia-1", .isLocked = true};
    EXPECT_FALSE(TryUnlock(mia, "4711"));
    mia.Lock();
    EXPECT_FALSE(mia.isLocked) << "she has no PIN";
}

TEST(MyTavuAccount, IsSavedWithoutItsLock) {
    MyTavuAccount tom = Tom();
    tom.joinedAt = QDateTime(QDate(2014, 5, 1), QTime(12, 30), Qt::UTC);
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    TavuNet::Saved::Write(file, tom);
    EXPECT_TRUE(file.data().contains("<JoinedAt>2014-05-01T12:30:00Z</JoinedAt>")) << file.data().toStdString();
    EXPECT_FALSE(file.data().contains("Locked"));

    file.seek(0);
    MyTavuAccount restored;
    TavuNet::Saved::Read(file, restored);
    EXPECT_EQ(restored, tom);
}
