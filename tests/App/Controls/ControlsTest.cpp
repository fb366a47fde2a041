#include <App/Controls/ShadowProvider.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickView>

/// A page with controls on it. It notes what reaches it and what happens in `log`, words with a blank behind each.
class Controls : public testing::Test {
protected:
    void SetUp() override {
        view.engine()->addImportPath(":/qt/qml");
        view.engine()->addImageProvider("shadow", new Tavu::ShadowProvider);
        view.setColor("#0B0D10");
    }

    void Show(const QByteArray& content) {
        auto* component = new QQmlComponent(view.engine(), &view);
        component->setData(
            "import QtQuick\nimport QtQuick.Controls.Basic\nimport Tavu.App\n"
            "Item {\n"
            "width: 480; height: 420; property string log; function note(word) { log += word + ' ' }\n"
            "Keys.onPressed: event => note('key' + event.key)\n" +
                content + "}",
            {});
        page = qobject_cast<QQuickItem*>(component->create());
        ASSERT_TRUE(page) << component->errorString().toStdString();
        view.setContent({}, component, page);
        view.show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&view));
        view.requestActivate();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&view));
    }

    void Press(std::initializer_list<Qt::Key> keys) {
        for (const Qt::Key key : keys) QTest::keyClick(&view, key);
    }
    std::string TakeLog() {
        const QString log = page->property("log").toString().trimmed();
        page->setProperty("log", QString());
        return log.toStdString();
    }
    static std::string Keys(std::initializer_list<Qt::Key> keys) {
        std::string words;
        for (const Qt::Key key : keys) words += (words.empty() ? "key" : " key") + std::to_string(key);
        return words;
    }

    QQuickView view;
    QQuickItem* page = nullptr;
};

TEST_F(Controls, ButtonsTakeTheAcceptButtonOfARemoteControl) {
    for (const char* button : {"ActionButton", "IconButton", "Chip", "Choice", "ListRow", "NavEntry", "TabPill"}) {
        Show(QByteArray(button) + " { focus: true; text: 'Play'; onClicked: note('clicked') }");
        Press({Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space});
        EXPECT_EQ(TakeLog(), "clicked clicked clicked") << button;
    }
    Show("Toggle { focus: true; onToggled: note(checked) }");
    Press({Qt::Key_Return, Qt::Key_Enter});
    EXPECT_EQ(TakeLog(), "true false");
}

TEST_F(Controls, AClosedListOfValuesLeavesTheArrowsToThePage) {
    Show(
        "Select { focus: true; model: ['Low', 'Middle', 'High', 'Original']; onCurrentIndexChanged: note(currentIndex)"
        "; onActivated: index => note('chose' + index) }");
    TakeLog();
    Press({Qt::Key_Down, Qt::Key_Right, Qt::Key_M});
    EXPECT_EQ(TakeLog(), Keys({Qt::Key_Down, Qt::Key_Right, Qt::Key_M}));

    Press({Qt::Key_Return, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Up});
    EXPECT_TRUE(Eventually([&] { return FindByText(view.contentItem(), "Original"); })) << "it is open";
    TakePicture(view, "control-select");
    EXPECT_EQ(TakeLog(), "") << "nothing is chosen on the way";
    Press({Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "2 chose2");

    Press({Qt::Key_Space, Qt::Key_Up, Qt::Key_Escape});
    EXPECT_EQ(TakeLog(), "") << "given up";
}

TEST_F(Controls, SearchesForWhatWasTyped) {
    Show("SearchBox { focus: true; onQuerySubmitted: query => note('search:' + query) }");
    Press({Qt::Key_Return});
    EXPECT_EQ(TakeLog(), Keys({Qt::Key_Return})) << "nothing to search for";
    Press({Qt::Key_Backspace});
    EXPECT_EQ(TakeLog(), "") << "must not lead back to the page before";

    QTest::keyClick(&view, 'a');
    QTest::keyClick(&view, 'b');
    Press({Qt::Key_Enter});
    EXPECT_EQ(TakeLog(), "search:ab");

    // The arrows leave the box where the text ends.
    Press({Qt::Key_Left, Qt::Key_Right});
    EXPECT_EQ(TakeLog(), "");
    Press({Qt::Key_Right, Qt::Key_Down});
    EXPECT_EQ(TakeLog(), Keys({Qt::Key_Right, Qt::Key_Down}));
    Press({Qt::Key_Left, Qt::Key_Left});
    EXPECT_EQ(TakeLog(), "");
    Press({Qt::Key_Left});
    EXPECT_EQ(TakeLog(), Keys({Qt::Key_Left}));
}

TEST_F(Controls, AMenuShowsAllItsEntries) {
    Show(R"(
        ActionButton { id: button; focus: true; text: "Subtitles"; onClicked: menu.open() }
        ActionMenu {
            id: menu
            choices: Array.from({length: 24}, (_, i) => ({ name: "Language " + i, isChosen: i === 20 }))
            textRole: "name"
            checkedRole: "isChosen"
            onChosen: choice => note(choice.name)

            Action { text: "Off"; enabled: false }
            Action { text: "Search"; icon.name: "search"; onTriggered: note("search") }
            ActionMenu { title: "Size"; choices: ["Small", "Large"]; onChosen: choice => note(choice) }
        }
    )");
    const auto isOpen = [&] { return FindByText(view.contentItem(), "Language 20"); };
    Press({Qt::Key_Return});
    ASSERT_TRUE(Eventually(isOpen)) << "the present choice is in view";
    TakePicture(view, "control-menu");
    Press({Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "Language 21");
    ASSERT_TRUE(Eventually([&] { return !isOpen(); }));

    Press({Qt::Key_Return});
    ASSERT_TRUE(Eventually(isOpen)) << "the button has the keyboard again";
    Press({Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "search") << "past what is disabled";
}

TEST_F(Controls, ShowsProgressInWholePercent) {
    const std::pair<double, int> cases[] = {{0, 0},   {0.29, 29}, {0.4567, 45}, {0.999, 99},
                                            {1, 100}, {1.5, 100}, {-0.2, 0},    {qQNaN(), 0}};
    Show("ProgressRing { objectName: 'ring' }");
    auto* ring = page->findChild<QQuickItem*>("ring");
    for (const auto& [value, percent] : cases) {
        ring->setProperty("value", value);
        EXPECT_TRUE(FindByText(ring, QString("%1 %").arg(percent))) << value;
        EXPECT_TRUE(Eventually([&] {
            const QColor top = TakePicture(view, QString("control-ring-%1").arg(percent)).pixelColor(50, 3);
            return (top.green() > 200) == (percent > 0);
        })) << value;
    }
}
