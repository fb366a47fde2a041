#include <Core/Session/SuspensionManager.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/FullDisk.h>

#include <QDir>

using namespace std::chrono_literals;
using Tavu::SuspensionManager;
using Tavu::SuspensionManagerException;
using TavuNet::SavedAny;
using TavuNet::SavedDictionary;

namespace {

struct Shelf {
    QStringList films;
    void Members(TavuNet::Saved& saved) { saved("Films", films); }
};

struct Stranger {
    int weight = 3;
    void Members(TavuNet::Saved& saved) { saved("Weight", weight); }
};

struct Frame : Tavu::ISavedFrame {
    SavedDictionary SaveState() const override { return state; }
    void RestoreState(const SavedDictionary& restored) override { state = restored; }
    SavedDictionary state;
};

const auto path = [] { return Platform::DataFolder() + "/_sessionState.xml"; };

void SetAge(std::chrono::seconds age) {
    QFile file(path());
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const auto time = QDateTime::currentDateTime().addSecs(-age.count());
    ASSERT_TRUE(file.setFileTime(time, QFileDevice::FileModificationTime));
}

/// The frame as a new process restores it.
std::shared_ptr<Frame> Restart() {
    const auto manager = Async::Make<SuspensionManager>();
    Await(manager->RestoreStateAsync());
    const auto frame = std::make_shared<Frame>();
    manager->RegisterFrame(frame, "InnerFrame");
    return frame;
}

}  // namespace

class SuspensionManagerTest : public testing::Test {
protected:
    SuspensionManagerTest() {
        SavedAny::Register<Shelf>();
        frame->state = {{"Navigation", SavedAny(QString("a < b"))},
                        {"Page-0", SavedAny(SavedDictionary{{"DataSource", SavedAny(Stranger())}})},
                        {"Page-1", SavedAny(SavedDictionary{{"DataSource", SavedAny(Shelf{{"The Salt Lantern"}})}})}};
        manager->RegisterFrame(frame, "InnerFrame");
        Await(manager->SaveAsync());
    }

    const std::shared_ptr<SuspensionManager> manager = Async::Make<SuspensionManager>();
    const std::shared_ptr<Frame> frame = std::make_shared<Frame>();
};

TEST_F(SuspensionManagerTest, BringsBackWhatItKnowsAndSkipsTheRest) {
    const auto restored = Restart();
    EXPECT_EQ(*Find<QString>(restored->state, "Navigation"), "a < b");
    const auto* first = Find<SavedDictionary>(restored->state, "Page-0");
    ASSERT_TRUE(first);
    EXPECT_FALSE(Find<Stranger>(*first, "DataSource")) << "nobody said what that is";
    const auto* second = Find<SavedDictionary>(restored->state, "Page-1");
    ASSERT_TRUE(second);
    EXPECT_EQ(Find<Shelf>(*second, "DataSource")->films, QStringList("The Salt Lantern"));

    QFile file(path());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(file.readAll().startsWith("<ArrayOfKeyValueOfstringanyType "));
    EXPECT_EQ(file.permissions() & (QFile::ReadGroup | QFile::ReadOther), 0);
}

TEST_F(SuspensionManagerTest, ForgetsAfterFourHours) {
    SetAge(4h - 1min);
    EXPECT_EQ(Restart()->state.size(), 3);
    SetAge(4h);
    EXPECT_THROW(Restart(), SuspensionManagerException);
}

TEST_F(SuspensionManagerTest, LeavesNothingToTheNextUserThoughTheDiskIsFull) {
    const FullDisk disk;
    const auto saving = manager->SaveAsync();  // fails, and leaves the old file
    Await(manager->ForgetAsync());
    Await(saving);
    EXPECT_FALSE(QFile::exists(path()));
    Await(manager->ForgetAsync());  // without a file
    EXPECT_THROW(Restart(), SuspensionManagerException);
}

TEST_F(SuspensionManagerTest, KeepsItsStateWhenTheFileIsOfNoUse) {
    QFile file(path());
    ASSERT_TRUE(file.resize(file.size() / 2));
    const auto other = Async::Make<SuspensionManager>();
    other->sessionState.state = {{"here", SavedAny(QString("before"))}};
    EXPECT_THROW(Await(other->RestoreStateAsync()), SuspensionManagerException);
    EXPECT_EQ(other->sessionState.state.size(), 1);
}

TEST_F(SuspensionManagerTest, SavesTheSessionThoughTheOtherFileFails) {
    ASSERT_TRUE(QFile::remove(Platform::DataFolder() + "/_criticalSessionState.xml"));
    ASSERT_TRUE(QDir().mkpath(Platform::DataFolder() + "/_criticalSessionState.xml/in the way"));
    frame->state = {{"Navigation", SavedAny(QString("new"))}};
    Await(manager->SaveAsync());
    EXPECT_EQ(*Find<QString>(Restart()->state, "Navigation"), "new");
}
