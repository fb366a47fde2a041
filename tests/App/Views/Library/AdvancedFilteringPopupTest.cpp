#include <App/Popups/PopupWindow.h>
#include <App/Views/Library/AdvancedFilteringPopup.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <StandIn/MediaServer.h>

using namespace Tavu;

class AdvancedFilteringPopupTest : public PopupWindow {
protected:
    void SetUp() override {
        PopupWindow::SetUp();
        window->resize(900, 900);
        QObject::connect(filters.get(), &MediaFiltersDataSource::filtersChosen, window, [this] { ++choices; });
        filters->SetItem(Await(client->GetContainerAsync("/library/sections"))->Children()[0]);
        Await(filters->LoadFiltersAndSortsAsync(LibraryViewType::All, TavuNet::MetadataType::Movie));
        Open();
    }
    void TearDown() override {
        popup->Close();
        EXPECT_TRUE(IsPageFree());
    }

    void Open() {
        popup = Async::Make<AdvancedFilteringPopup>(filters, "38 movies");
        popup->buttonOriginPoint = {860, 60};
        popup->horizontalPosition = ModalDialogBase::HorizontalPosition::LeftOfButton;
        static_cast<void>(popup->ShowAsync({}));
        ASSERT_TRUE(Shows("Genre"));
    }
    bool Shows(const QString& text) {
        return Eventually([&] { return IsShown(text); });
    }
    /// The title of the value at this position of the filter's list.
    QString Value(const QString& filter, int place) const {
        return filters->FindFilter(filter)->CachedValues()[place]->Title();
    }

    TavuNet::TavuServerManager serverManager;
    StandIn::MediaServer server;
    const TavuNet::TavuClient::Pointer client = TavuNet::TavuClient::FromAbsoluteUrl(server.Url().toString());
    const std::shared_ptr<MediaFiltersDataSource> filters = Async::Make<MediaFiltersDataSource>();
    std::shared_ptr<AdvancedFilteringPopup> popup;
    int choices = 0;
};

TEST_F(AdvancedFilteringPopupTest, FiltersWithEveryChoice) {
    const auto isOpen = [&] { return Find("Genre")->mapRectToScene({0, 0, 100, 1}).width() == 100; };
    ASSERT_TRUE(Eventually(isOpen)) << "it grows a little while it opens";
    const auto placeOf = [&](const char* filter) { return Find(filter)->mapToScene({}).y(); };
    const qreal genre = placeOf("Genre"), year = placeOf("Year");
    Click(*Find("Genre"));
    ASSERT_TRUE(
        Eventually([&] { return filters->FindFilter("genre")->State() == MediaFilterDataSource::LoadState::Loaded; }));
    const QString first = Value("genre", 0), second = Value("genre", 1);
    ASSERT_TRUE(Shows(second));
    EXPECT_TRUE(Eventually([&] { return Find(second)->parentItem()->parentItem()->height() == 260; }));
    EXPECT_EQ(placeOf("Genre"), genre) << "the next press must hit what the user sees";
    Click(*Find(first));
    EXPECT_EQ(choices, 1);
    QTest::keyClick(window, Qt::Key_Down);
    QTest::keyClick(window, Qt::Key_Space);
    EXPECT_EQ(choices, 2);
    EXPECT_TRUE(Shows(first + ", " + second));
    EXPECT_TRUE(Eventually([&] { return placeOf("Year") == year + 260; }));
    TakePicture(*window, "filters");

    Click(*Find("Year"));
    EXPECT_TRUE(Eventually([&] {
        return !IsShown(second) && !filters->FindFilter("year")->CachedValues().IsEmpty() && IsShown(Value("year", 0));
    }));
    Click(*Find("Clear Genre"));
    EXPECT_EQ(choices, 3) << "clearing two values loads the list only once";
    EXPECT_FALSE(filters->HasEnabledFilters());

    QTest::keyClick(window, Qt::Key_Down);
    EXPECT_EQ(window->activeFocusItem()->property("text"), "Year");
}

TEST_F(AdvancedFilteringPopupTest, ShowsWhereTheKeyboardIs) {
    const auto focused = [&] { return window->activeFocusItem()->property("text").toString(); };
    popup->Close();
    ASSERT_TRUE(IsPageFree());
    QTest::keyClick(window, Qt::Key_Down);  // the keyboard is in use
    Open();
    EXPECT_TRUE(Eventually([&] { return focused() == "Genre"; })) << focused().toStdString();
}

TEST_F(AdvancedFilteringPopupTest, SwitchesWhatIsOnOrOff) {
    for (const bool isOn : {true, false}) {
        Click(*Find("Unwatched"));
        EXPECT_EQ(filters->HasEnabledFilters(), isOn);
    }
    EXPECT_EQ(choices, 2);
}

TEST_F(AdvancedFilteringPopupTest, SaysThatTheServerDoesNotAnswer) {
    server.Disturb("/library/sections/1/genre", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Click(*Find("Genre"));
    EXPECT_TRUE(Shows("The server didn’t respond. Reopen this list to try again."));
    server.EndDisturbances();
    Click(*Find("Genre"));
    Click(*Find("Genre"));
    EXPECT_TRUE(Eventually([&] { return !filters->FindFilter("genre")->CachedValues().IsEmpty(); }));
}
