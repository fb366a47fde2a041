#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/Playback/IMusicPlayer.h>
#include <App/Views/Library/SectionPage.h>
#include <App/Views/Photos/PhotoGalleryPage.h>
#include <App/Views/Photos/PhotoTagsPage.h>
#include <App/Views/Video/Playback/VideoPicture.h>
#include <App/Views/Video/ScriptedPlayer.h>
#include <App/Views/Video/VideoPlayerPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Tracing/RecordingAdapter.h>
#include <StandIn/MediaServer.h>

#include <QBuffer>
#include <QClipboard>
#include <QImage>
#include <QTemporaryDir>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

/// Only knows whether it plays.
struct Radio : IMusicPlayer {
    Radio() : IMusicPlayer(Place::ThisDevice) {}
    bool IsAvailable() const override { return true; }
    bool IsPlaying() const override { return state == TimelineState::Playing; }
    bool IsOpen() const override { return state != TimelineState::Stopped; }
    void SetMuted(bool) override {}
    TimelineData GetMediaTimelineData(TimelineDataTargets) const override { return {}; }
    void CarryOut(const PlayerOrder::Any& order) override {
        if (std::holds_alternative<PlayerOrder::Play>(order)) state = TimelineState::Playing;
        if (std::holds_alternative<PlayerOrder::Pause>(order) && IsPlaying()) state = TimelineState::Paused;
    }
    TimelineState state = TimelineState::Playing;
};

/// The whole program, with a server that has photos.
class PhotoGalleryPageTest : public WindowTest {
protected:
    void SetUp() override {
        player = Async::Make<ScriptedPlayer>();
        // Before the program registers its own: the first registration counts.
        NavigationHelper::RegisterPage({"VideoPlayerPage", QUrl("qrc:/qt/qml/Tavu/App/Views/Video/VideoPlayerPage.qml"),
                                        NavigationPage::VideoPlayerPage,
                                        [] { return Async::Make<VideoPlayerPage>([] { return player; }); }});
        Start();
        program->clock.Stop();  // a busy machine answers late
        Await(OpenServerAsync(server.Url().toString(), {}));
        program->clock.Run();
        LaunchShell();
    }

    void TearDown() override {
        WindowTest::TearDown();
        player.reset();
    }

    static PageBase& Page() { return dynamic_cast<PageBase&>(*PageNavigation::Current()); }
    static PhotoGalleryPage* Gallery() { return dynamic_cast<PhotoGalleryPage*>(PageNavigation::Current()); }
    static PhotoGalleryPageDataSource& Data() { return Gallery()->DataSource(); }
    static QString Title() { return Data().SelectedItem() ? Data().SelectedItem()->Title() : QString(); }
    bool IsAt(const QString& title) {
        return Eventually([&] { return Gallery() && Title() == title; });
    }

    /// Like a press on the photo at this place in a list.
    void Open(const QString& list, std::size_t place, const QString& title,
              const TavuClient::Pointer& server = TavuClient::FromPrimaryServer()) {
        const auto photos = Await(server->GetContainerAsync(list));
        Await(PlayNewPlayQueueAsync(Page(), {.container = photos,
                                             .selectedItem = photos->Children().at(place),
                                             .origin = "grid",
                                             .queueType = MediaType::Photo}));
        ASSERT_TRUE(IsAt(title));
        ASSERT_TRUE(Eventually([] { return Data().IsDataLoaded(); }));
    }
    /// The album with a clip among its photos.
    void OpenAlbum(std::size_t place, const QString& title) {
        const auto section = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/4/all"));
        const auto isMeant = [](const auto& item) { return item->GetTitle() == "Summer at the lake"; };
        Open((*std::ranges::find_if(section->Children(), isMeant))->Address(), place, title);
    }
    /// Opens a photo of this device that is larger than screens.
    void OpenPhotoOfThisDevice(const QString& path) {
        const QFileInfo file(path);
        QFile folders(qEnvironmentVariable("XDG_CONFIG_HOME") + "/user-dirs.dirs");
        ASSERT_TRUE(folders.open(QIODevice::WriteOnly));
        folders.write("XDG_PICTURES_DIR=\"" + file.path().toUtf8() + '"');
        folders.close();
        QImage picture(4200, 100, QImage::Format_RGB32);
        picture.fill(Qt::darkCyan);
        ASSERT_TRUE(picture.save(path));
        Open("/library/sections/1/all", 0, file.baseName(), TavuClient::FromSelf());
    }
    bool IsSeen() {
        return Eventually([] { return Data().SelectedItem()->IsReady(); });
    }
    /// The buttons leave a photo after three seconds without a movement, in which a busy machine does little.
    void Press(const QString& text) {
        EXPECT_TRUE(Eventually([&] {
            if (Gallery()) Gallery()->Interact();
            return IsShown(text);
        })) << text.toStdString();
        program->clock.Stop();
        WindowTest::Press(text);
        program->clock.Run();
    }
    PlayerControllable Controllable() {
        return *Gallery()
                    ->GetMediaTimelineData(TimelineDataTarget::Server | TimelineDataTarget::Controller)
                    ->controllable;
    }

    const QTemporaryDir home;
    const QString cameraRoll = "/library/sections/5/all?type=13";
    StandIn::MediaServer server{{}, {.photos = 300, .queueWindow = 20}};
    static inline std::shared_ptr<ScriptedPlayer> player;
};

TEST_F(PhotoGalleryPageTest, GoesThroughALongQueueWithoutAGap) {
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(cameraRoll))->Children();
    ASSERT_EQ(photos.size(), 300);
    Open(cameraRoll, 150, photos[150]->GetTitle());

    QStringList expected, shown;
    for (std::size_t i = 151; i <= 200; ++i) expected << photos[i]->GetTitle();
    const QObject test;
    QObject::connect(&Data(), &PhotoGalleryPageDataSource::photoChanged, &test, [&] { shown << Title(); });
    const BindableBase* next = Data().Nearby()->ObjectAt(2);
    QTest::keyClick(&Window(), Qt::Key_Right);
    EXPECT_EQ(Data().SelectedItem(), next) << "its picture is there already";
    EXPECT_TRUE(Eventually([&] {
        if (shown.size() < 50) QTest::keyClick(&Window(), Qt::Key_Right);
        return shown.size() >= 50;
    }));
    EXPECT_EQ(shown, expected);
    QTest::keyClick(&Window(), Qt::Key_Left);
    EXPECT_EQ(Title(), expected[48]);
}

TEST_F(PhotoGalleryPageTest, AsksAgainForWhatFailed) {
    const auto pictures = [&] { return FindItems<BetterImage>(*Window().contentItem()); };
    const auto hasEnded = [](const BetterImage* picture) {
        return picture->Source().isEmpty() || picture->IsOpened() || picture->HasFailed();
    };
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer.status = 500; });
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(cameraRoll))->Children();
    Open(cameraRoll, 5, photos[5]->GetTitle());
    ASSERT_TRUE(Eventually([&] {
        return std::ranges::count_if(pictures(), &BetterImage::HasFailed) >= 2 &&
               std::ranges::all_of(pictures(), hasEnded);
    })) << "the neighbours have failed, too";
    EXPECT_TRUE(Shows("Can’t show this photo"));
    server.EndDisturbances();
    QTest::keyClick(&Window(), Qt::Key_Right);
    EXPECT_TRUE(Eventually([&] { return std::ranges::none_of(pictures(), &BetterImage::HasFailed); }));
    EXPECT_FALSE(IsShown("Can’t show this photo"));
}

TEST_F(PhotoGalleryPageTest, ShowsOneOfVeryManyBeforeTheirListHasCome) {
    StandIn::MediaServer cellar{{.address = "127.0.0.5"}, {.photos = 1500, .name = "Cellar", .version = "0.9.8.1"}};
    Await(OpenServerAsync(cellar.Url().toString(), {}));
    const auto window = Await(TavuClient::FromServer(cellar.Identifier())->GetContainerAsync(cameraRoll, 1000, 3, {}));
    cellar.Disturb("/library/sections/5/all", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto& photos = window->Children();
    Await(PlayNewPlayQueueAsync(
        Page(), {.container = window, .selectedItem = photos.at(1), .origin = "grid", .queueType = MediaType::Photo}));
    ASSERT_TRUE(IsAt(photos[1]->GetTitle()));
    EXPECT_FALSE(Data().CanSkipNext());
    cellar.Release();
    EXPECT_TRUE(Eventually([] { return Data().CanSkipNext() && Data().CanSkipPrevious(); }));
    Data().MovePrev();
    EXPECT_EQ(Title(), photos[0]->GetTitle());
    Data().MoveNext();
    Data().MoveNext();
    EXPECT_EQ(Title(), photos[2]->GetTitle());
    EXPECT_EQ(Data().GetPlayQueue()->ItemCount(), 1500);
    Async::Home::Settle();  // on a busy machine, so long a queue is written for longer than the program's end waits
}

TEST_F(PhotoGalleryPageTest, AHeldKeyWaitsForThePictures) {
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(cameraRoll))->Children();
    Open(cameraRoll, 250, photos[250]->GetTitle());
    ASSERT_TRUE(Eventually([&] {
        return std::ranges::all_of(FindItems<BetterImage>(*Window().contentItem()), [](const auto* picture) {
            return picture->IsOpened() || picture->Source().isEmpty();
        });
    }));
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto hold = [&] {
        QKeyEvent key(QEvent::KeyPress, Qt::Key_Right, {}, {}, true);
        QCoreApplication::sendEvent(&Window(), &key);
        return Title();
    };
    EXPECT_EQ(hold(), photos[251]->GetTitle()) << "its picture was there before";
    EXPECT_EQ(hold(), photos[251]->GetTitle());
    server.Release();
    EXPECT_TRUE(Eventually([&] { return hold() == photos[254]->GetTitle(); }));
}

TEST_F(PhotoGalleryPageTest, SlideshowWaitsForThePictures) {
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(cameraRoll))->Children();
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Open(cameraRoll, 250, photos[250]->GetTitle());
    Data().StartSlideshow();
    program->clock.Advance(2 * PhotoGalleryPageDataSource::SlideshowInterval);  // after 20 s the picture has failed
    Async::Home::Settle();
    EXPECT_EQ(Title(), photos[250]->GetTitle()) << "the photo is not visible yet";
    server.Release();
    ASSERT_TRUE(IsSeen());
    program->clock.Advance(PhotoGalleryPageDataSource::SlideshowInterval);
    EXPECT_TRUE(IsAt(photos[251]->GetTitle()));
}

TEST_F(PhotoGalleryPageTest, SlideshowStaysOnTheLastPictureWhileTheServerIsAway) {
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(cameraRoll))->Children();
    Open(cameraRoll, 250, photos[250]->GetTitle());
    const auto isNextReady = [] {
        const auto* next = dynamic_cast<PhotoGalleryItemDataSource*>(Data().Nearby()->ObjectAt(2));
        return next && next->IsReady();
    };
    ASSERT_TRUE(Eventually(isNextReady));
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    const auto isThere = [&] {
        program->clock.Advance(10s);  // shorter failures do not count
        const auto attic = TavuServerManager::Current()->PrimaryServer();
        Await(attic->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, {}));
        return attic->IsAvailable();
    };
    ASSERT_TRUE(Eventually([&] { return !isThere(); }));
    Data().StartSlideshow();
    for (int i = 0; i < 6; ++i) {
        program->clock.Advance(PhotoGalleryPageDataSource::SlideshowInterval);
        Async::Home::Settle();
        ASSERT_TRUE(Eventually(isNextReady)) << "its picture has failed";
    }
    EXPECT_EQ(Title(), photos[251]->GetTitle()) << "its picture was there before";

    server.EndDisturbances();
    ASSERT_TRUE(Eventually(isThere));
    EXPECT_TRUE(Eventually([&] {
        program->clock.Advance(1s);
        return Title() == photos[252]->GetTitle();
    }));
}

TEST_F(PhotoGalleryPageTest, AZoomedPhotoStaysInPlaceAndGetsItsDetails) {
    OpenPhotoOfThisDevice(home.filePath("Panorama.png"));
    for (int i = 0; i < 4; ++i) QTest::keyClick(&Window(), Qt::Key_Plus);
    const auto items = FindItems<QQuickItem>(*Window().contentItem());
    const auto view = std::ranges::find_if(items, [](const auto* item) { return item->property("isZoomed").toBool(); });
    ASSERT_NE(view, items.end());
    const auto middle = [&] {
        const auto number = [&](const char* name) { return (*view)->property(name).toDouble(); };
        return QPointF((number("contentX") + number("width") / 2) / number("contentWidth"),
                       (number("contentY") + number("height") / 2) / number("contentHeight"));
    };
    (*view)->setProperty("contentX", 0);
    const QPointF before = middle();
    const QSize size = Window().size();
    for (const QSize& other : {size / 2, size * 1.2, size}) {
        Window().resize(other);
        EXPECT_TRUE(Eventually([&] { return (*view)->width() == other.width(); }));
        Window().grabWindow();
        EXPECT_LT((middle() - before).manhattanLength(), 0.001) << middle().x() << ' ' << middle().y();
    }
    const PictureRequest details{
        .source = Data().SelectedItem()->Image(), .size = {4096, 4096}, .fit = PhotoFit::Within};
    EXPECT_TRUE(Eventually([&] { return PictureStore::Current()->Find(details).width() == 4096; }));
}

TEST_F(PhotoGalleryPageTest, BeginsAgainAfterTheLastPhoto) {
    OpenAlbum(0, "Lake");
    EXPECT_FALSE(Controllable().testFlag(PlayerControl::SkipPrevious));
    Data().MovePrev();
    EXPECT_EQ(Title(), "Lake");
    for (const char* title : {"Pier", "Home before dark", "Hills", "Waves", "Lake"}) {
        EXPECT_TRUE(Eventually([&] {
            if (Title() != title) Data().MoveNext();
            return Title() == title;
        })) << title;
    }
}

TEST_F(PhotoGalleryPageTest, StopsAtTheLastPhotoForAKey) {
    OpenAlbum(4, "Waves");
    ASSERT_TRUE(Eventually([] { return Data().IsAtEnd(); }));
    server.ClearLog();
    QTest::keyClick(&Window(), Qt::Key_Right);
    Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections"));
    EXPECT_TRUE(server.Log("/playQueues/*").empty());
    QTest::keyClick(&Window(), Qt::Key_Left);
    EXPECT_EQ(Title(), "Hills");
}

/// The new queue has the same photos in the same order.
TEST_F(PhotoGalleryPageTest, GoesOnInANewQueueWhenTheServerHasLostIts) {
    const auto loseQueues = [&] {
        Await(TavuHttpClient().SendAsync({.url = server.Url("/instruct/lose-queues")}, {}));
    };
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(cameraRoll))->Children();
    Open(cameraRoll, 150, photos[150]->GetTitle());
    loseQueues();
    for (std::size_t i = 151; i <= 180; ++i) {
        Data().MoveNext();
        ASSERT_TRUE(Eventually([] { return Data().CanSkipNext(); })) << i;
        ASSERT_EQ(Title(), photos[i]->GetTitle());
    }
    Page().GoBack();

    Open(cameraRoll, 299, photos[299]->GetTitle());
    loseQueues();
    EXPECT_TRUE(Eventually([&] {
        if (Title() != photos[0]->GetTitle()) Data().MoveNext();
        return Title() == photos[0]->GetTitle();
    })) << "after the last photo comes the first one";
}

TEST_F(PhotoGalleryPageTest, TakesNoNonsenseOfAServerForACrash) {
    OpenAlbum(0, "Lake");
    const auto crashes = RecordingAdapter::Install();
    server.On("/playQueues/*", HttpAnswer::Xml("<MediaContainer size='-5'/>"));
    server.ClearLog();
    EXPECT_TRUE(Eventually([&] {
        Data().MoveNext();
        return server.Log("/playQueues/*").size() > 4;
    }));
    EXPECT_EQ(crashes->reports, QStringList());
}

TEST_F(PhotoGalleryPageTest, GoesThroughPhotosByItselfUnlessOneWasChosen) {
    OpenAlbum(1, "Pier");
    EXPECT_FALSE(Data().IsPlaying());
    Page().GoBack();
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(cameraRoll));
    Await(PlayNewPlayQueueAsync(Page(), {.container = photos, .queueType = MediaType::Photo}));
    ASSERT_TRUE(IsAt(photos->Children()[0]->GetTitle()));
    EXPECT_TRUE(Data().IsPlaying());
    EXPECT_TRUE(IsAt(photos->Children()[1]->GetTitle()));

    const auto hasPointer = [&] { return Window().cursor().shape() != Qt::BlankCursor; };
    program->clock.Advance(PhotoGalleryPage::AutoHideInterval);
    EXPECT_TRUE(Eventually([&] { return !hasPointer(); })) << "it goes with the buttons";
    Page().GoBack();
    EXPECT_TRUE(Eventually(hasPointer));
}

TEST_F(PhotoGalleryPageTest, SlideshowWaitsForAClipToEnd) {
    OpenAlbum(3, "Hills");
    Press("Play slideshow");
    ASSERT_TRUE(IsSeen());
    program->clock.Advance(PhotoGalleryPageDataSource::SlideshowInterval);
    ASSERT_TRUE(IsAt("Waves"));
    ASSERT_TRUE(Eventually([] { return player->sources.size() == 1; }));
    player->Begin(16s);
    EXPECT_EQ(player->State(), PlayerState::Playing);
    program->clock.Advance(1min);
    EXPECT_EQ(Title(), "Waves");
    EXPECT_EQ(Gallery()->GetMediaTimelineData(TimelineDataTarget::Controller)->itemType, MediaType::Video);
    player->End();
    EXPECT_TRUE(IsAt("Lake")) << "the first one comes after the last";
    EXPECT_EQ(Gallery()->VideoFrame(), nullptr);
    EXPECT_TRUE(Data().IsPlaying());
}

TEST_F(PhotoGalleryPageTest, AClipOfASlideshowBeginsWithoutControls) {
    OpenAlbum(3, "Hills");
    Press("Play slideshow");
    ASSERT_TRUE(IsSeen());
    program->clock.Advance(PhotoGalleryPage::AutoHideInterval);
    ASSERT_TRUE(Eventually([] { return !Gallery()->IsInteractive(); }));
    program->clock.Advance(PhotoGalleryPageDataSource::SlideshowInterval);
    ASSERT_TRUE(IsAt("Waves"));
    ASSERT_TRUE(Eventually([] { return player->sources.size() == 1; }));
    const auto hasPicture = [&] {
        const auto pictures = FindItems<VideoPicture>(*Window().contentItem());
        const QQuickItem* item = pictures.empty() ? nullptr : pictures.front();
        while (item && item->parentItem() && item->opacity() > 0) item = item->parentItem();
        return item && item->opacity() > 0;
    };
    EXPECT_FALSE(hasPicture()) << "the still stays";
    player->Begin(16s);
    EXPECT_TRUE(Eventually(hasPicture));
    EXPECT_EQ(Page().Chrome().GetTitleBar(), PageChrome::TitleBar::Away);
    EXPECT_FALSE(IsShown("Pause"));
    QTest::mouseMove(&Window(), {300, 300});
    EXPECT_TRUE(Shows("Pause"));
}

TEST_F(PhotoGalleryPageTest, AClipIsThereWhileTheUserSharesIt) {
    OpenAlbum(3, "Hills");
    Press("Play slideshow");
    ASSERT_TRUE(IsSeen());
    program->clock.Advance(PhotoGalleryPageDataSource::SlideshowInterval);
    ASSERT_TRUE(IsAt("Waves"));
    ASSERT_TRUE(Eventually([] { return player->sources.size() == 1; }));
    player->Begin(16s);
    QTest::mouseMove(&Window(), {300, 300});
    Press("Share");
    ASSERT_TRUE(Shows("Copy"));
    program->clock.Advance(1min);
    EXPECT_TRUE(IsShown("Pause")) << "the buttons of the clip";
    player->End();
    program->clock.Advance(1min);
    EXPECT_TRUE(IsShown("Copy"));
    EXPECT_EQ(Title(), "Waves");
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(IsAt("Lake"));
}

TEST_F(PhotoGalleryPageTest, MusicWaitsForClips) {
    const auto client = TavuClient::FromPrimaryServer();
    const auto section = Await(client->GetContainerAsync("/library/sections/4/all?type=14"));
    const auto isMeant = [](const auto& item) { return item->GetTitle() == "Summer at the lake"; };
    const QString address = (*std::ranges::find_if(section->Children(), isMeant))->Address();
    const auto album = Await(client->GetContainerAsync(address)), again = Await(client->GetContainerAsync(address));
    const auto &once = album->Children(), &twice = again->Children();
    const auto list =
        std::make_shared<TavuContainer>(*album, TavuContainer::Items{once.at(0), once.at(4), twice.at(4), twice.at(0)});
    list->SetLibraryContainer(false);  // so that the queue has exactly these

    Radio radio;
    for (const auto state : {TimelineState::Playing, TimelineState::Paused, TimelineState::Stopped}) {
        radio.state = state;
        player->sources.clear();
        Await(PlayNewPlayQueueAsync(Page(), {.container = list, .queueType = MediaType::Photo}));
        ASSERT_TRUE(IsAt("Lake"));
        for (const std::size_t clip : {1, 2}) {
            ASSERT_TRUE(Eventually([&] { return player->sources.size() == clip; }));
            player->Begin(16s);
            EXPECT_EQ(radio.IsPlaying(), false) << "clip " << clip;
            player->End();
        }
        ASSERT_TRUE(IsAt("Lake"));
        EXPECT_TRUE(Eventually([&] { return radio.state == state; }));
        Page().GoBack();
    }

    radio.state = TimelineState::Playing;
    Open(address, 4, "Waves");
    Gallery()->PlayVideo();
    ASSERT_TRUE(Eventually([&] { return Gallery()->VideoFrame(); }));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    ASSERT_TRUE(Eventually([&] { return !Gallery()->VideoFrame(); }));
    EXPECT_TRUE(Eventually([&] { return radio.IsPlaying(); })) << "also when the user leaves a clip early";
}

TEST_F(PhotoGalleryPageTest, BackLeadsFromAClipToThePhotos) {
    OpenAlbum(4, "Waves");
    EXPECT_TRUE(player->sources.empty()) << "a clip plays only when the user starts it";
    EXPECT_EQ(Controllable(), PlayerControl::Stop | PlayerControl::PlayPause | PlayerControl::SkipPrevious);
    Gallery()->HideControls();
    EXPECT_TRUE(Eventually([&] { return !IsShown("Waves"); }));
    EXPECT_TRUE(IsShown("Play")) << "or the clip looks like a photo";
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Eventually([] { return player->sources.size() == 1; }));
    player->Begin(16s);
    EXPECT_EQ(FindItems<VideoPicture>(*Window().contentItem()).front()->size().toSize(), Window().size());
    program->clock.Advance(VideoPlayerInteractiveViewModel::AutoHideInterval);
    EXPECT_TRUE(Eventually([] { return Page().Chrome().GetTitleBar() == PageChrome::TitleBar::Away; }));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([] { return !Gallery()->VideoFrame(); }));
    EXPECT_EQ(player->State(), PlayerState::Stopped);
    EXPECT_EQ(Title(), "Waves");
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([] { return !Gallery(); }));
}

TEST_F(PhotoGalleryPageTest, AClipIsThereAgainWhenTheMachineHasSlept) {
    OpenAlbum(4, "Waves");
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Eventually([] { return player->sources.size() == 1; }));
    player->Begin(16s);
    AppCore& core = program->application->Core();
    Await(core.SuspendAsync(SuspensionReason::MachineSleeps));
    core.Resume();
    EXPECT_TRUE(Eventually([] { return player->sources.size() == 2; }));
}

TEST_F(PhotoGalleryPageTest, DoesWhatControllersWant) {
    OpenAlbum(1, "Pier");
    const auto state = [] { return Gallery()->GetMediaTimelineData(TimelineDataTarget::Controller)->playState; };
    EXPECT_EQ(Controllable(),
              PlayerControl::Stop | PlayerControl::PlayPause | PlayerControl::SkipNext | PlayerControl::SkipPrevious);
    Await(Gallery()->ObeyAsync(PlayerOrder::Play(), MediaType::Photo));
    EXPECT_EQ(state(), TimelineState::Playing);
    Await(Gallery()->ObeyAsync(PlayerOrder::Pause(), {}));
    EXPECT_EQ(state(), TimelineState::Paused);
    Await(Gallery()->ObeyAsync(PlayerOrder::SkipNext(), MediaType::Photo));
    EXPECT_EQ(Title(), "Home before dark");
    Await(Gallery()->ObeyAsync(PlayerOrder::Rewind(), {}));
    EXPECT_EQ(Title(), "Pier");
    Await(Gallery()->ObeyAsync(PlayerOrder::SkipNext(), MediaType::Music));
    EXPECT_EQ(Title(), "Pier") << "the order was for the music";
    Await(Gallery()->ObeyAsync(PlayerOrder::Stop(), MediaType::Photo));
    EXPECT_EQ(Gallery(), nullptr);
}

TEST_F(PhotoGalleryPageTest, SavesAPhotoOrSaysWhyNot) {
    OpenAlbum(2, "Home before dark");
    TakeFinishedPicture("photo");
    const QTemporaryDir folder;
    const auto save = [&](const char* name) {
        const QString file = folder.filePath(name);
        Gallery()->Save(QUrl::fromLocalFile(file));
        EXPECT_TRUE(Eventually([] { return !Gallery()->property("isSaving").toBool(); }));
        return QImage(file);
    };
    EXPECT_EQ(Gallery()->BeginSaving().fileName(), "Home before dark.jpeg");
    const QImage photo = save("Home before dark.jpeg");
    EXPECT_EQ(photo.size(), QSize(1600, 1000));
    EXPECT_TRUE(Shows("Saved as “" + folder.filePath("Home before dark.jpeg") + "”"));

    Gallery()->BeginSaving();
    Data().MoveNext();  // as a slideshow does while the user looks for a folder
    EXPECT_EQ(save("again.jpeg"), photo);
    Gallery()->BeginSaving();
    EXPECT_NE(save("next.jpeg"), photo);
    Gallery()->AskAndSave(QUrl::fromLocalFile(folder.path()), "again");
    Press("Cancel");
    EXPECT_EQ(QImage(folder.filePath("again.jpeg")), photo) << "an existing file is not replaced";
    Gallery()->Save(QUrl::fromLocalFile(folder.filePath("nowhere/photo.jpeg")));
    EXPECT_TRUE(Shows("Couldn’t save the photo"));
    Press("OK");
    const QString noImage = "The server didn’t send an image",
                  noServer = "Attic isn’t responding. This network may need you to sign in first.";
    for (const auto& [answer, problem] : {std::pair(HttpAnswer(), noImage),
                                          {HttpAnswer{.body = "<html>Busy</html>"}, noImage},
                                          {HttpAnswer::Html("<html>Welcome to our hotel</html>"), noServer}}) {
        server.Disturb("/photo/**", [answer = answer](HttpAnswer& photo) { photo = answer; });
        Gallery()->Save(QUrl::fromLocalFile(folder.filePath("again.jpeg")));
        EXPECT_TRUE(Shows(problem));
        Press("OK");
        EXPECT_EQ(QImage(folder.filePath("again.jpeg")), photo) << "an existing photo is not replaced";
        server.EndDisturbances();
    }

    QByteArray small;
    QBuffer buffer(&small);
    photo.scaledToWidth(800).save(&buffer, "jpeg");
    server.Disturb("/photo/**", [=](HttpAnswer& photo) { photo = {.body = small}; });
    Gallery()->Save(QUrl::fromLocalFile(folder.filePath("again.jpeg")));
    EXPECT_TRUE(Shows("Couldn’t save the photo"));
    Press("OK");
    EXPECT_EQ(QImage(folder.filePath("again.jpeg")), photo) << "a larger photo is not replaced";
    EXPECT_EQ(save("small.jpeg").width(), 800) << "a small version is better than none";
}

TEST_F(PhotoGalleryPageTest, SavesAPhotoOfThisDeviceAsItIs) {
    const QString path = home.filePath("Panorama.png");
    OpenPhotoOfThisDevice(path);
    const auto read = [](const QString& path) {
        QFile file(path);
        return file.open(QIODevice::ReadWrite) ? file.readAll() : QByteArray();
    };
    const QByteArray before = read(path);

    const QUrl suggestion = Gallery()->BeginSaving();
    EXPECT_EQ(suggestion, QUrl::fromLocalFile(path));
    const QString copy = home.filePath("copy.png");
    Gallery()->Save(QUrl::fromLocalFile(copy));
    EXPECT_TRUE(Shows("Saved as “" + copy + "”"));
    EXPECT_TRUE(read(copy) == before);

    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const QDateTime taken(QDate(2019, 7, 8), QTime(12, 0));
    ASSERT_TRUE(file.setFileTime(taken, QFileDevice::FileModificationTime));
    file.close();
    Gallery()->Save(suggestion);
    EXPECT_TRUE(Shows("Saved as “" + path + "”"));
    EXPECT_TRUE(read(path) == before);
    EXPECT_EQ(QFileInfo(path).lastModified(), taken) << "the file is not written over itself";

    Press("Share");
    Press("Copy");
    EXPECT_TRUE(Eventually([] { return QGuiApplication::clipboard()->image().width() == 4096; }))
        << "scaled down to what Qt can read";

    const auto end = qScopeGuard([path = qgetenv("PATH")] { qputenv("PATH", path); });
    qputenv("PATH", "/nowhere");  // this machine may have a program for it
    Press("Share");
    Press("Open with…");
    const QString shared = Platform::CacheFolder() + "/Pictures/Shared/photo.png";
    EXPECT_TRUE(Eventually([&] { return read(shared) == before; })) << "the extension tells other programs the type";
    EXPECT_TRUE(Shows("No app on this device opened the photo."));
}

TEST_F(PhotoGalleryPageTest, KeepsTheKeyboardForThePhotosWhenAButtonWasClicked) {
    OpenAlbum(1, "Pier");
    const auto goOn = [&](const char* title) {
        QTest::keyClick(&Window(), Qt::Key_Right);
        EXPECT_EQ(Title(), title);
    };
    Press("Next");
    EXPECT_EQ(Title(), "Home before dark");
    goOn("Hills");
    Press("Previous");
    Press("Previous");
    Press("Share");
    ASSERT_TRUE(Shows("Copy"));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    goOn("Home before dark");
    Gallery()->BeginSaving();
    Gallery()->Save(QUrl::fromLocalFile("/nowhere/photo.jpeg"));
    Press("OK");
    goOn("Hills");
}

TEST_F(PhotoGalleryPageTest, SharesNoPhotoThatHasPassed) {
    OpenAlbum(2, "Home before dark");
    Press("Share");
    ASSERT_TRUE(Shows("Copy"));
    Await(Gallery()->ObeyAsync(PlayerOrder::SkipNext(), {}));  // as a media key does
    EXPECT_NE(Title(), "Home before dark");
    EXPECT_TRUE(Eventually([&] { return !IsShown("Copy"); }));
}

TEST_F(PhotoGalleryPageTest, SlideshowWaitsWhileTheUserShares) {
    OpenAlbum(1, "Pier");
    Press("Play slideshow");
    ASSERT_TRUE(IsSeen());
    Press("Share");
    ASSERT_TRUE(Shows("Copy"));
    program->clock.Advance(3 * PhotoGalleryPageDataSource::SlideshowInterval);
    EXPECT_EQ(Title(), "Pier");
    EXPECT_TRUE(IsShown("Copy"));
    EXPECT_TRUE(Gallery()->IsInteractive());
    QTest::keyClick(&Window(), Qt::Key_Escape);
    program->clock.Advance(PhotoGalleryPageDataSource::SlideshowInterval);
    EXPECT_TRUE(IsAt("Home before dark"));
}

TEST_F(PhotoGalleryPageTest, SlideshowWaitsForDialogs) {
    OpenAlbum(1, "Pier");
    Press("Play slideshow");
    ASSERT_TRUE(IsSeen());
    Data().setProperty("isChoosingFile", true);  // the dialog for it may be the desktop's
    program->clock.Advance(3 * PhotoGalleryPageDataSource::SlideshowInterval);
    EXPECT_EQ(Title(), "Pier");
    Gallery()->BeginSaving();
    Gallery()->Save(QUrl::fromLocalFile("/nowhere/photo.jpeg"));
    ASSERT_TRUE(Shows("OK"));
    Data().setProperty("isChoosingFile", false);
    program->clock.Advance(3 * PhotoGalleryPageDataSource::SlideshowInterval);
    EXPECT_EQ(Title(), "Pier");
    Press("OK");
    program->clock.Advance(PhotoGalleryPageDataSource::SlideshowInterval);
    EXPECT_TRUE(IsAt("Home before dark"));
}

TEST_F(PhotoGalleryPageTest, BackLeadsToThePhotoThatWasSeenLast) {
    const auto sections = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections"));
    Await(Page().NavigateSafelyAsync(NavigationPage::PhotoSectionPage, sections->Children().at(4)));
    dynamic_cast<SectionPage&>(Page()).DataSource().SetActivePivot(LibraryPivot::Browse);
    const auto focused = [&] {
        const auto* tile = Window().activeFocusItem()->property("item").value<QObject*>();
        const auto* shown = dynamic_cast<const ITavuItemDataSource*>(tile);
        return shown && shown->Item() ? shown->Item()->GetTitle() : QString();
    };
    ASSERT_TRUE(Eventually([&] { return focused() == "Birches 1"; }));
    for (const int distance : {3, 120, -1}) {  // the list has not loaded the second one
        const QString first = focused();
        QTest::keyClick(&Window(), Qt::Key_Return);
        ASSERT_TRUE(IsAt(first));
        QString last = first;
        for (int i = 0; i < std::abs(distance); ++i) {
            ASSERT_TRUE(Eventually([&] { return distance > 0 ? Data().CanSkipNext() : Data().CanSkipPrevious(); }));
            distance > 0 ? Data().MoveNext() : Data().MovePrev();
            ASSERT_NE(std::exchange(last, Title()), Title());
        }
        Page().GoBack();
        EXPECT_TRUE(Eventually([&] { return focused() == last; })) << distance;
    }
}

TEST_F(PhotoGalleryPageTest, SavesAlsoWhenTheUserGoesOn) {
    OpenAlbum(2, "Home before dark");
    TakeFinishedPicture("photo");
    const QTemporaryDir folder;
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Gallery()->BeginSaving();
    Gallery()->Save(QUrl::fromLocalFile(folder.filePath("dusk.jpeg")));
    Page().GoBack();
    Await(Page().NavigateSafelyAsync(NavigationPage::PlaylistsPage, {}));  // no way leads back to the gallery
    server.Release();
    EXPECT_TRUE(Eventually([&] { return QImage(folder.filePath("dusk.jpeg")).width() == 1600; }));
}

TEST_F(PhotoGalleryPageTest, RelatedPhotosOpenInAGalleryOfTheirOwn) {
    OpenAlbum(2, "Home before dark");
    const auto album = ApplicationPlayQueueManager::Current()->GetPlayQueue(MediaType::Photo);
    Press("Related photos");
    ASSERT_TRUE(Shows("AUGUST 2025"));
    TakeFinishedPicture("related-photos");
    Press("SUNSET");
    ASSERT_TRUE(Eventually([] { return Gallery() && Data().IsDataLoaded(); }));
    EXPECT_FALSE(Data().CanSkipNext()) << "the group has one photo";

    Page().GoBack();
    Page().GoBack();
    ASSERT_NE(Gallery(), nullptr);
    EXPECT_TRUE(Eventually(
        [&] { return ApplicationPlayQueueManager::Current()->GetPlayQueue(MediaType::Photo)->IsSameAs(*album); }));
    Press("Next");
    EXPECT_EQ(Title(), "Hills");
}
