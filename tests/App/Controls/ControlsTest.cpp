#include <App/Pictures/ShadowProvider.h>
#include <App/Window/Popups.h>
#include <App/Window/ScreenReaders.h>
#include <App/Window/SecretFields.h>
#include <App/Window/WindowState.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

#include <QClipboard>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QStyleHints>

#include <private/qguiapplication_p.h>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>

/// A window with the controls under test. `log` gets a word for everything that happens, and for each key that reaches
/// the page around the controls.
class Controls : public testing::Test {
protected:
    void SetUp() override {
        Tavu::SecretFields::HideFromScreenReaders();
        Tavu::ScreenReaders::Follow();
        engine.addImportPath(":/qt/qml");
        engine.addImageProvider("shadow", new Tavu::ShadowProvider);
    }

    void Show(const QByteArray& content) {
        QQmlComponent component(&engine);
        component.setData(
            "import QtQuick\nimport QtQuick.Controls.Basic\nimport QtQml.Models as Qml\nimport Tavu.App\n"
            "ApplicationWindow {\n"
            "width: 480; height: 420; visible: true; color: Theme.ink\n"
            "Binding { target: Theme; property: 'reducedMotion'; value: true }\n"
            "property string log; function note(word) { log += word + ' ' }\n"
            "Item { anchors.fill: parent; Keys.onPressed: event => note('key' + event.key)\n" +
                content + "}}",
            {});
        window.reset(qobject_cast<QQuickWindow*>(component.create()));
        ASSERT_TRUE(window) << component.errorString().toStdString();
        window->requestActivate();
        ASSERT_TRUE(QTest::qWaitForWindowActive(window.get()));
    }

    void Press(std::initializer_list<Qt::Key> keys) {
        for (const Qt::Key key : keys) QTest::keyClick(window.get(), key);
    }
    std::string TakeLog() {
        const QString log = window->property("log").toString().trimmed();
        window->setProperty("log", QString());
        return log.toStdString();
    }
    static std::string Keys(std::initializer_list<Qt::Key> keys) {
        std::string words;
        for (const Qt::Key key : keys) words += (words.empty() ? "key" : " key") + std::to_string(key);
        return words;
    }

    /// `QAccessible::setActive` only announces the state; this changes it.
    static void SetScreenReaderRunning(bool isRunning) {
        QGuiApplicationPrivate::platformIntegration()->accessibility()->setActive(isRunning);
    }

    QQmlEngine engine;
    std::unique_ptr<QQuickWindow> window;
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

TEST_F(Controls, ATitleHasOneLineWhateverIsInIt) {
    Show(
        "PlainText { width: 200; elide: Text.ElideRight; text: 'Law\\r\\n& Order'\n"
        "Component.onCompleted: note(lineCount + (truncated ? 'cut' : '')) }");
    EXPECT_EQ(TakeLog(), "1cut");
}

TEST_F(Controls, ATitleFromOutsideIsNeitherMarkupNorAKey) {
    for (const char* control : {"ActionButton", "Chip", "Choice", "ListRow", "NavEntry", "TabPill"}) {
        Show(QByteArray(control) + " { text: '<img src=x>Tom &Jerry'; onClicked: note('clicked') }");
        EXPECT_TRUE(FindByText(window->contentItem(), "<img src=x>Tom &Jerry")) << control;
        QTest::keyClick(window.get(), Qt::Key_J, Qt::AltModifier);
        EXPECT_EQ(TakeLog().find("clicked"), std::string::npos) << control;
    }
}

TEST_F(Controls, AToolTipSaysWhatASymbolMeans) {
    QGuiApplication::styleHints()->setUseHoverEffects(true);  // as on every desktop
    Show(
        "IconButton { x: 200; glyph: 'search'; text: 'Search <b>'; onClicked: note('clicked') }\n"
        "NavEntry { y: 100; glyph: 'film'; text: 'Films'; compact: true }\n"
        "TileButton { y: 200; glyph: 'trash'; text: 'Remove from queue' }");
    auto* content = window->contentItem();
    const auto place = [](const QQuickItem& item) { return QRectF(item.mapToScene({}), item.size()); };
    const auto pointAt = [&](const char* text) {
        QTest::mouseMove(window.get(), place(*FindByText(content, text)).center().toPoint());
    };
    const auto tipNow = [&](const char* text) -> QQuickItem* {
        const auto texts = FindItems<QQuickItem>(*content);
        const auto found = std::ranges::find_if(texts, [&](const auto* item) {
            return item->property("text") == text && Tavu::IsInPopup(item) && item->inherits("QQuickText");
        });
        return found == texts.end() ? nullptr : *found;
    };
    const auto findTip = [&](const char* text) {
        EXPECT_TRUE(Eventually([&] { return tipNow(text); })) << text;
        return tipNow(text);
    };
    pointAt("Search <b>");
    const auto* below = findTip("Search <b>");
    ASSERT_TRUE(below);
    EXPECT_GT(place(*below).top(), place(*FindByText(content, "Search <b>")).bottom());
    TakePicture(*window, "control-tool-tip");

    pointAt("Remove from queue");
    EXPECT_TRUE(findTip("Remove from queue"));

    pointAt("Films");
    const auto* beside = findTip("Films");
    ASSERT_TRUE(beside);
    EXPECT_GT(place(*beside).left(), place(*FindByText(content, "Films")).right());
    EXPECT_EQ(TakeLog(), "");
    Press({Qt::Key_Tab});
    EXPECT_TRUE(Eventually([&] { return !tipNow("Films"); })) << "a key press hides the tool tip";
}

TEST_F(Controls, ArrowsMoveThroughTabs) {
    Show(
        "Tabs { focus: true; labels: ['Browse', 'Discover', 'Playlists']; onCurrentIndexChanged: note(currentIndex) }");
    Press({Qt::Key_Tab});  // to the first of them
    TakeLog();
    Press({Qt::Key_Right, Qt::Key_Right, Qt::Key_Left});
    EXPECT_EQ(TakeLog(), "1 2 1");
}

TEST_F(Controls, TabLeadsFromEachToTheNext) {
    Show(R"(
        Column {
            Repeater {
                model: 3
                Setting {
                    required property int index
                    width: 400
                    title: index
                    Select { model: ["Original", "None"]; onActiveFocusChanged: if (activeFocus) note(parent.parent.title) }
                }
            }
            Toggle { onActiveFocusChanged: if (activeFocus) note("toggle") }
        }
    )");
    TakeLog();
    Press({Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab});
    EXPECT_EQ(TakeLog(), "0 1 2 toggle 0");
    Press({Qt::Key_Backtab, Qt::Key_Backtab, Qt::Key_Backtab});
    EXPECT_EQ(TakeLog(), "toggle 2 1");
}

TEST_F(Controls, APageBeginsAtItsTopWhileItsFirstCommandIsInSightThere) {
    Show(R"(
        KeyboardScroller {
            id: scroller
            anchors.fill: parent
            contentHeight: column.height
            onFocusedChanged: note(goal())

            Column {
                id: column
                PlainText { text: "Night Train"; height: 300 }
                Column {
                    ActionButton { text: "Play" }
                    ActionButton { text: "Watched" }
                    Item { width: 1; height: 40 }
                }
                ActionButton { text: "Cast" }
                Item { width: 1; height: 600 }
            }
        }
    )");
    TakeLog();
    Press({Qt::Key_Tab});
    EXPECT_EQ(TakeLog(), "0");
    Press({Qt::Key_Tab, Qt::Key_Tab});
    EXPECT_NE(TakeLog(), "0 0");
}

TEST_F(Controls, WhatHasTheKeyboardStaysInSightInALowerWindow) {
    Show(R"(
        KeyboardScroller {
            id: scroller
            anchors.fill: parent
            contentHeight: column.height

            Column {
                id: column
                Repeater { model: 20; ActionButton { required property int index; text: index } }
            }
        }
    )");
    Press({Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab});
    auto* scroller = window->activeFocusItem()->parentItem()->parentItem()->parentItem();
    const auto isSeen = [&] {
        bool isAway = false;
        QMetaObject::invokeMethod(scroller, "isAway", Q_RETURN_ARG(bool, isAway),
                                  Q_ARG(QQuickItem*, window->activeFocusItem()));
        return !isAway;
    };
    EXPECT_TRUE(isSeen());
    window->setHeight(200);
    EXPECT_TRUE(Eventually([&] { return scroller->height() == 200 && isSeen(); }));

    scroller->setProperty("contentY", 600);
    EXPECT_FALSE(isSeen());
    window->setHeight(180);
    EXPECT_TRUE(Eventually([&] { return scroller->height() == 180; }));
    QTest::qWait(50);  // no event shows that nothing scrolls
    EXPECT_EQ(scroller->property("contentY").toInt(), 600)
        << "it is not moved for a user who has scrolled away from the focus";
}

TEST_F(Controls, ArrowsUpAndDownLeaveARowOfDifferentSizes) {
    Show(R"(
        Column {
            spacing: 20
            Keys.onPressed: event => event.accepted = TwoDimensionalKeyboardNavigation.Move(this, event.key)
            Row { leftPadding: 200; ActionButton { text: "Share" } }
            Row { ActionButton { text: "Time"; width: 400 } }
            Row {
                ActionButton { text: "Previous"; anchors.verticalCenter: parent.verticalCenter }
                ActionButton { text: "Play"; implicitHeight: 64; focus: true }
                ActionButton { text: "Next"; anchors.verticalCenter: parent.verticalCenter }
            }
            Row { ActionButton { text: "Players" } }
        }
    )");
    const auto where = [&] { return window->activeFocusItem()->property("text").toString().toStdString(); };
    Press({Qt::Key_Down});
    EXPECT_EQ(where(), "Players");
    Press({Qt::Key_Up, Qt::Key_Right, Qt::Key_Right});
    EXPECT_EQ(where(), "Next");
    Press({Qt::Key_Up});
    EXPECT_EQ(where(), "Time");
    Press({Qt::Key_Up});
    EXPECT_EQ(where(), "Share");
    Press({Qt::Key_Down});
    EXPECT_EQ(where(), "Time");
}

TEST_F(Controls, ArrowsLeadOnFromAButtonThatIsDisabledByItsPress) {
    Show(R"(
        Column {
            Keys.onPressed: event => event.accepted = TwoDimensionalKeyboardNavigation.Move(this, event.key)
            ActionButton { text: "Play" }
            Item { width: 1; height: 300 }
            ActionButton { text: "Album" }
            FocusScope {
                focus: true
                implicitWidth: 90; implicitHeight: 40
                ActionButton {
                    text: "Start over"
                    focus: true
                    onClicked: enabled = false
                    Component.onCompleted: InputMode.keyboardInUse  // watches the keys from now on
                }
            }
        }
    )");
    const auto where = [&] { return window->activeFocusItem()->property("text").toString().toStdString(); };
    ASSERT_EQ(where(), "Start over");
    Press({Qt::Key_Return});
    ASSERT_EQ(where(), "");
    Press({Qt::Key_Up});
    EXPECT_EQ(where(), "Album");
    Press({Qt::Key_Up});
    EXPECT_EQ(where(), "Play");
}

TEST_F(Controls, ArrowsBeginWherePeopleRead) {
    const auto direction = qScopeGuard([] { QGuiApplication::setLayoutDirection(Qt::LeftToRight); });
    for (const auto way : {Qt::LeftToRight, Qt::RightToLeft}) {
        QGuiApplication::setLayoutDirection(way);
        Show(R"(
            Column {
                anchors { left: parent.left; right: parent.right }
                LayoutMirroring.enabled: Qt.application.layoutDirection === Qt.RightToLeft
                LayoutMirroring.childrenInherit: true
                Keys.onPressed: event => event.accepted = TwoDimensionalKeyboardNavigation.Move(this, event.key)
                Row {
                    anchors.left: parent.left
                    ActionButton { text: "Play"; width: 300; focus: true }
                }
                Row {
                    anchors.left: parent.left
                    ActionButton { text: "English" }
                    ActionButton { text: "None" }
                }
            }
        )");
        const auto where = [&] { return window->activeFocusItem()->property("text").toString().toStdString(); };
        Press({Qt::Key_Down});
        EXPECT_EQ(where(), "English");
        Press({way == Qt::LeftToRight ? Qt::Key_Right : Qt::Key_Left});
        EXPECT_EQ(where(), "None");
        Press({Qt::Key_Up});
        EXPECT_EQ(where(), "Play");
    }
}

TEST_F(Controls, AClosedListOfValuesLeavesTheArrowsToThePage) {
    Show(
        "Select { focus: true; model: ['Low', 'Middle', 'High', 'Original']; onCurrentIndexChanged: note(currentIndex)"
        "; onActivated: index => note('chose' + index) }"
        "TapHandler { acceptedButtons: Qt.BackButton; onTapped: note('back') }");
    TakeLog();
    Press({Qt::Key_Down, Qt::Key_Right, Qt::Key_M});
    EXPECT_EQ(TakeLog(), Keys({Qt::Key_Down, Qt::Key_Right, Qt::Key_M}));

    Press({Qt::Key_Return, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Up});
    EXPECT_TRUE(Eventually([&] { return FindByText(window->contentItem(), "Original"); })) << "it is open";
    TakePicture(*window, "control-select");
    EXPECT_EQ(TakeLog(), "") << "nothing is chosen on the way";
    Press({Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "2 chose2");

    Press({Qt::Key_Space, Qt::Key_Up, Qt::Key_Escape});
    EXPECT_EQ(TakeLog(), "") << "Escape keeps the value";

    Tavu::WindowState::Follow(*window);
    Press({Qt::Key_Space});
    ASSERT_TRUE(Eventually([&] { return FindByText(window->contentItem(), "Original"); }));
    QTest::mouseClick(window.get(), Qt::BackButton, {}, {400, 400});
    EXPECT_TRUE(Eventually([&] { return !FindByText(window->contentItem(), "Original"); }));
    EXPECT_EQ(TakeLog(), "") << "the Back button only closes the list";
}

TEST_F(Controls, AKeyTakesStepsWhereThePointerHasNone) {
    Show("Range { width: 416; to: 100000; keyStep: 10000; focus: true; onMoved: note(Math.round(value)) }");
    QTest::mouseClick(window.get(), Qt::LeftButton, {}, {8 + 133, 14});  // the handle is 16 wide
    EXPECT_EQ(TakeLog(), "33250");
    Press({Qt::Key_Right});
    EXPECT_EQ(TakeLog(), "43250");
}

TEST_F(Controls, SearchesForWhatWasTyped) {
    Show("SearchBox { focus: true; onQuerySubmitted: query => note('search:' + query) }");
    Press({Qt::Key_Return});
    EXPECT_EQ(TakeLog(), Keys({Qt::Key_Return})) << "nothing to search for";
    Press({Qt::Key_Backspace});
    EXPECT_EQ(TakeLog(), "") << "Backspace must not lead back to the previous page";

    QTest::keyClick(window.get(), 'a');
    QTest::keyClick(window.get(), 'b');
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

TEST_F(Controls, ATextHasAMenu) {
    Show(
        "TextBox { width: 300; focus: true; placeholderText: 'Title'; text: 'Night train'; isReplaced: true }"
        "TextBox { y: 300; width: 300; objectName: 'password'; placeholderText: 'Password'; echoMode: "
        "TextInput.Password; text: 'lantern' }");
    QGuiApplication::clipboard()->setText("Blue harbour");
    QQuickItem* box = window->activeFocusItem();
    QTest::mouseClick(window.get(), Qt::RightButton, {}, {100, 20});
    ASSERT_TRUE(Eventually([&] { return FindByText(window->contentItem(), "Copy"); }));
    TakePicture(*window, "control-text-menu");
    Click(*FindByText(window->contentItem(), "Copy"));
    EXPECT_EQ(QGuiApplication::clipboard()->text().toStdString(), "Night train");
    ASSERT_TRUE(Eventually([&] { return window->activeFocusItem() == box; }));

    Press({Qt::Key_End, Qt::Key_Menu});
    ASSERT_TRUE(Eventually([&] { return FindByText(window->contentItem(), "Paste"); }));
    Click(*FindByText(window->contentItem(), "Paste"));
    EXPECT_EQ(box->property("text").toString().toStdString(), "Night trainNight train");

    auto* password = window->findChild<QQuickItem*>("password");
    password->forceActiveFocus();
    Press({Qt::Key_Menu});
    ASSERT_TRUE(Eventually([&] { return FindByText(window->contentItem(), "Copy"); }));
    EXPECT_FALSE(FindByText(window->contentItem(), "Copy")->isEnabled());
}

TEST_F(Controls, TheNextSearchTakesThePlaceOfTheLast) {
    Show("Button { focus: true } SearchBox { y: 100; width: 300; text: 'Noor Halloran' }");
    QTest::mouseClick(window.get(), Qt::LeftButton, {}, {200, 120});
    QTest::keyClick(window.get(), Qt::Key_E);
    QTest::keyClick(window.get(), Qt::Key_M);
    EXPECT_EQ(window->activeFocusItem()->property("text").toString().toStdString(), "em");
    QTest::mouseClick(window.get(), Qt::LeftButton, {}, {48, 120});
    QTest::keyClick(window.get(), Qt::Key_T);
    EXPECT_EQ(window->activeFocusItem()->property("text").toString().toStdString(), "tem")
        << "a click puts the cursor into the text, so that it can be corrected";
}

TEST_F(Controls, APasswordIsNotReadAloud) {
    Show("TextBox { placeholderText: 'Password'; text: 'lantern'; echoMode: TextInput.Password; focus: true }");
    QQuickItem* box = window->activeFocusItem();
    const auto interface = [&] { return QAccessible::queryAccessibleInterface(box); };
    EXPECT_EQ(interface()->text(QAccessible::Name).toStdString(), "Password");
    EXPECT_EQ(interface()->text(QAccessible::Value).toStdString(), "•••••••");
    EXPECT_EQ(interface()->textInterface(), nullptr);
    EXPECT_TRUE(interface()->state().passwordEdit);
    EXPECT_EQ(interface()->parent()->object(), window.get());

    box->setProperty("echoMode", 0);
    EXPECT_EQ(interface()->text(QAccessible::Value).toStdString(), "lantern")
        << "the user has made the password visible";
}

TEST_F(Controls, AScreenReaderPressesWhatPeoplePress) {
    const QString press = QAccessibleActionInterface::pressAction();
    const QString toggle = QAccessibleActionInterface::toggleAction();
    const auto act = [&](const QString& action, const QByteArray& button, const QByteArray& state = {}) {
        Show(button + "{ objectName: 'button'; text: 'Play'; onClicked: note(checked); " + state + "}");
        QAccessible::setActive(true);  // controls follow this state
        auto* interface = QAccessible::queryAccessibleInterface(window->findChild<QQuickItem*>("button"));
        interface->actionInterface()->doAction(action);
        return TakeLog();
    };
    const auto end = qScopeGuard([] { SetScreenReaderRunning(false); });
    for (const bool isRunning : {false, true}) {  // when the controls are made
        SetScreenReaderRunning(isRunning);
        for (const char* button : {"ActionButton", "Chip", "ListRow", "NavEntry", "MenuLine"})
            EXPECT_EQ(act(press, button), "false") << button;
        for (const char* button : {"Choice", "TabPill", "Toggle", "Tick"})
            for (const QString& action : {press, toggle})
                EXPECT_EQ(act(action, button), "true") << button << isRunning << qPrintable(action);
        for (const char* button : {"ActionButton", "Toggle"})
            EXPECT_EQ(act(press, button, "enabled: false; onCheckedChanged: note('moved')"), "") << button;
    }
}

TEST_F(Controls, AScreenReaderMovesASliderAsPeopleDo) {
    SetScreenReaderRunning(true);
    const auto end = qScopeGuard([] { SetScreenReaderRunning(false); });
    Show("Range { objectName: 'volume'; to: 100; value: 50; keyStep: 5; onMoved: note(value) }");
    auto* volume = window->findChild<QQuickItem*>("volume");
    auto* interface = QAccessible::queryAccessibleInterface(volume);
    interface->valueInterface()->setCurrentValue(30);
    interface->actionInterface()->doAction(QAccessibleActionInterface::increaseAction());
    EXPECT_EQ(TakeLog(), "30 35");
    volume->setEnabled(false);
    interface->valueInterface()->setCurrentValue(80);
    EXPECT_EQ(interface->valueInterface()->currentValue(), 35);
}

TEST_F(Controls, AScreenReaderHearsWhatIsChosen) {
    for (const char* line : {"ListRow", "NavEntry", "MenuLine"}) {
        Show(QByteArray(line) + "{ text: 'English'; chosen: true; onClicked: chosen = false }");
        QAccessible::setActive(true);  // controls follow this state
        auto* item = FindByText(window->contentItem(), "English");
        while (!item->inherits("QQuickAbstractButton")) item = item->parentItem();
        auto* interface = QAccessible::queryAccessibleInterface(item);
        const auto isSaid = [&] {  // screen readers announce the state of a menu item, but not that of a button
            return interface->state().checked && (interface->role() == QAccessible::MenuItem ||
                                                  interface->text(QAccessible::Description) == "Selected");
        };
        EXPECT_TRUE(Eventually(isSaid)) << line;
        interface->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
        EXPECT_FALSE(interface->state().checked) << line;
        EXPECT_EQ(interface->text(QAccessible::Description), QString()) << line;
    }
}

TEST_F(Controls, AScreenReaderFollowsTheKeyboardThroughAListOfValues) {
    Show("Select { focus: true; model: ['Low', 'Middle', 'High'] }");
    QAccessible::setActive(true);  // controls follow this state
    const std::function<QString(QQuickItem*)> findFocused = [&](QQuickItem* item) {
        if (item->inherits("QQuickAbstractButton"))
            if (auto* line = QAccessible::queryAccessibleInterface(item); line->state().focused)
                return line->text(QAccessible::Name);
        QString found;
        for (auto* part : item->childItems())
            if (found.isEmpty()) found = findFocused(part);
        return found;
    };
    const std::pair<Qt::Key, const char*> steps[] = {{Qt::Key_Space, "Low"},
                                                     {Qt::Key_Down, "Middle"},
                                                     {Qt::Key_Down, "High"},
                                                     {Qt::Key_Up, "Middle"},
                                                     {Qt::Key_Return, ""}};
    for (const auto& [key, value] : steps) {
        Press({key});
        EXPECT_TRUE(Eventually([&] { return findFocused(window->contentItem()) == value; })) << value;
    }
}

TEST_F(Controls, AScreenReaderStaysAtAControlWhoseListOpens) {
    Show("Select { focus: true; model: ['Low', 'Middle', 'High'] }");
    QAccessible::setActive(true);  // controls follow this state
    const QQuickItem* control = window->activeFocusItem();
    Press({Qt::Key_Space});
    QQuickItem* line = nullptr;
    ASSERT_TRUE(Eventually([&] { return (line = FindByText(window->contentItem(), "High")) != nullptr; }));
    while (!line->inherits("QQuickAbstractButton")) line = line->parentItem();
    const auto* value = QAccessible::queryAccessibleInterface(line);
    const auto* list = value->parent();
    EXPECT_EQ(list->parent()->object(), control) << "or all around the control is read again when the list closes";
    EXPECT_EQ(list->childCount(), 3);
    EXPECT_EQ(list->child(list->indexOfChild(value)), value);
}

TEST_F(Controls, AKeyCountsForTheControlWhereItWasPressed) {
    Show(
        "SearchBox { focus: true; text: 'tide'; onQuerySubmitted: play.forceActiveFocus() }"
        "ActionButton { id: play; text: 'Play'; onClicked: note('play') }");
    Press({Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "") << "the key was pressed in the search box, and is only released on the button";
    Press({Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "play");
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
            ActionMenu {
                title: "Size"
                choices: Qml.ListModel { Qml.ListElement { name: "Small" } Qml.ListElement { name: "Large" } }
                onChosen: choice => note(choice)
            }
        }
    )");
    const auto isOpen = [&] {
        const auto* line = FindByText(window->contentItem(), "Language 20");
        return line && line->mapToScene({}).y() < window->height() - line->height();
    };
    Press({Qt::Key_Return});
    ASSERT_TRUE(Eventually(isOpen)) << "the present choice is in view";
    TakePicture(*window, "control-menu");
    Press({Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "Language 21");
    ASSERT_TRUE(Eventually([&] { return !isOpen(); }));

    Press({Qt::Key_Return});
    ASSERT_TRUE(Eventually(isOpen)) << "the button has the focus again";
    Press({Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "search") << "the disabled entry is skipped";

    Press({Qt::Key_Return, Qt::Key_Home, Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "Language 0");
    Press({Qt::Key_Return, Qt::Key_Home, Qt::Key_PageDown, Qt::Key_PageUp, Qt::Key_End, Qt::Key_Up, Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "search");

    Press({Qt::Key_Return, Qt::Key_Up, Qt::Key_Escape, Qt::Key_Return});
    ASSERT_TRUE(Eventually(isOpen)) << "closed with Escape, and opened again";
    Press({Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Right, Qt::Key_Down});
    TakePicture(*window, "control-menu-in-menu");
    Press({Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "Large");
}

TEST_F(Controls, AMenuOpenedWithThePointerTakesAllKeys) {
    Show(R"(
        ActionButton { id: button; text: "Subtitles"; onClicked: menu.open() }
        ActionMenu { id: menu; choices: ["None", "English", "Norsk"]; onChosen: choice => note(choice) }
    )");
    QTest::mouseClick(window.get(), Qt::LeftButton, {}, {20, 20});
    Press({Qt::Key_End, Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "Norsk");
}

TEST_F(Controls, AListOpenedByAKeyIgnoresTheRestingPointer) {
    QGuiApplication::styleHints()->setUseHoverEffects(true);  // as on every desktop
    const char* const lists[] = {R"(
        ActionButton { focus: true; text: "Song"; onClicked: menu.open() }
        ActionMenu { id: menu; y: 40; choices: ["Play", "Move", "Remove"]; onChosen: choice => note(choice) }
    )",
                                 "Select { focus: true; model: ['Play', 'Move', 'Remove']; onActivated: row => "
                                 "note(textAt(row)) }"};
    for (const char* list : lists) {
        SCOPED_TRACE(list);
        Show(list);
        const auto open = [&] {
            Press({Qt::Key_Space});
            EXPECT_TRUE(Eventually([&] { return FindByText(window->contentItem(), "Remove"); }));
            window->grabWindow();  // the frame in which Qt finds out what is below the pointer now
            window->grabWindow();
            return FindByText(window->contentItem(), "Remove")->mapToScene({20, 5}).toPoint();
        };
        const auto choose = [&] {
            Press({Qt::Key_Shift});  // otherwise Return would count as a second press on the button
            TakeLog();
            Press({Qt::Key_Return});
            return TakeLog();
        };
        const QPoint place = open();
        Press({Qt::Key_Escape});
        QTest::mouseMove(window.get(), place);
        open();
        EXPECT_EQ(choose(), "Play");
        open();
        QTest::mouseMove(window.get(), place + QPoint(1, 1));
        EXPECT_EQ(choose(), "Remove") << "the pointer has moved";
    }
}

TEST_F(Controls, APressBesideAMenuOnlyClosesIt) {
    Show(R"(
        Row {
            ActionButton {
                text: "Sort"
                onClicked: menu.open()
                ActionMenu {
                    id: menu
                    y: 60
                    Action { text: "Title"; onTriggered: note("title") }
                    ActionMenu { title: "More"; Action { text: "Size"; onTriggered: note("size") } }
                }
            }
            PlainText {
                text: "Film"
                TapHandler { onTapped: note("film") }
                TapHandler { acceptedButtons: Qt.RightButton; onTapped: note("menu") }
            }
        }
    )");
    const auto place = [&](const char* text) {
        const auto* item = FindByText(window->contentItem(), text);
        return item ? item->mapToScene({5, 5}).toPoint() : QPoint();
    };
    const auto click = [&](const char* text) { QTest::mouseClick(window.get(), Qt::LeftButton, {}, place(text)); };
    const auto clickRight = [&](const char* text) {
        QTest::mouseClick(window.get(), Qt::RightButton, {}, place(text));
    };
    const auto finger = std::unique_ptr<QPointingDevice>(QTest::createTouchDevice());
    const auto tap = [&](const char* text) {
        QTest::touchEvent(window.get(), finger.get()).press(0, place(text));
        QTest::touchEvent(window.get(), finger.get()).release(0, place(text));
    };
    const struct {
        const char* what;
        std::function<void(const char*)> press;
        const char* target;
        bool isInMenu;
        const char* effect;
    } cases[] = {{"beside it", click, "Film", false, ""},
                 {"beside both", click, "Film", true, ""},
                 {"beside it, with a finger", tap, "Film", false, ""},
                 {"at its own button", click, "Sort", false, ""},
                 {"for another menu", clickRight, "Film", false, "menu"},
                 {"for another menu than both", clickRight, "Film", true, "menu"},
                 {"in the inner one", click, "Size", true, "size"},
                 {"in the outer one", click, "Title", true, "title"}};
    for (const auto& [what, press, target, isInMenu, effect] : cases) {
        click("Sort");
        ASSERT_TRUE(Eventually([&] { return !place("More").isNull(); })) << what;
        if (isInMenu) click("More");
        ASSERT_TRUE(Eventually([&] { return place("Size").isNull() != isInMenu; })) << what;
        press(target);
        EXPECT_TRUE(Eventually([&] { return place("Title").isNull() && place("Size").isNull(); })) << what;
        EXPECT_EQ(TakeLog(), effect) << what;
        click("Film");
        EXPECT_EQ(TakeLog(), "film") << "the page reacts again, after a press " << what;
    }
}

TEST_F(Controls, APressBesideAListOfValuesOnlyClosesIt) {
    Show("Select { model: ['Low', 'High'] } Toggle { y: 200; onToggled: note('toggled') }");
    const auto click = [&](QPoint place) { QTest::mouseClick(window.get(), Qt::LeftButton, {}, place); };
    const auto isOpen = [&] { return FindByText(window->contentItem(), "High") != nullptr; };
    const QPoint select(20, 20);
    const QPoint toggle(10, 210);
    for (const QPoint& place : {toggle, select}) {
        click(select);
        ASSERT_TRUE(Eventually(isOpen));
        click(place);
        EXPECT_TRUE(Eventually([&] { return !isOpen(); }));
        EXPECT_EQ(TakeLog(), "");
        click(toggle);
        EXPECT_EQ(TakeLog(), "toggled") << "the page reacts again";
    }
}

TEST_F(Controls, RareCommandsWaitBehindTheDots) {
    Show(
        "CommandBar { commands: [Command { text: 'Play'; onTriggered: note('play') }]"
        "\nmore: [Command { text: 'Delete'; onTriggered: note('delete') }] }");
    Press({Qt::Key_Tab, Qt::Key_Return, Qt::Key_Tab, Qt::Key_Return, Qt::Key_Return});
    EXPECT_EQ(TakeLog(), "play delete");
}

TEST_F(Controls, CommandsWithLongNamesLeaveRoomForTheDots) {
    const std::tuple<int, int, const char*> cases[] = {{360, 4, "playlist"}, {480, 5, "clear"}};
    for (const auto& [width, count, firstBehindDots] : cases) {
        Show("Binding { target: Theme; property: 'windowWidth'; value: " + QByteArray::number(width) +
             " }"
             "\nCommandBar { objectName: 'bar'; width: Theme.windowWidth; commands: ["
             "Command { text: 'Play Selected' }, Command { text: 'Play Selected Next' },"
             "Command { text: 'Add Selected to Up Next' },"
             "Command { text: 'Add Selected to Playlist'; onTriggered: note('playlist') },"
             "Command { text: 'Clear selection'; onTriggered: note('clear') }] }");
        int shown = 0;
        for (const auto* button : window->findChild<QQuickItem*>("bar")->childItems().first()->childItems()) {
            if (!button->isVisible() || button->width() == 0) continue;
            ++shown;
            EXPECT_GE(button->width(), 88);
            EXPECT_LE(button->x() + button->width(), width);
        }
        EXPECT_EQ(shown, count);
        for (int i = 0; i < count; ++i) Press({Qt::Key_Tab});
        Press({Qt::Key_Return, Qt::Key_Return});
        EXPECT_EQ(TakeLog(), firstBehindDots);
    }
}

TEST_F(Controls, ACommandThatGoesLeavesTheKeyboardToTheNext) {
    Show(
        "CommandBar { commands: [Command { text: 'Start'; onTriggered: { isHidden = true; stop.isHidden = false } },"
        "\nCommand { id: stop; text: 'Stop'; isHidden: true }, Command { text: 'Other' }] "
        "}");
    Press({Qt::Key_Tab, Qt::Key_Return});
    const auto isAtStop = [&] { return window->activeFocusItem()->property("text") == "Stop"; };
    EXPECT_TRUE(Eventually(isAtStop));
}

TEST_F(Controls, AFocusThatIsHiddenMeanwhileGoesToWhatIsThere) {
    Show(
        "FocusScope { ActionButton { id: tile; text: 'Film'; focus: true } ActionButton { id: refresh; text: 'Refresh' "
        "} }"
        "ActionButton { focus: true; text: 'Close'; onClicked: {"
        " tile.visible = false; refresh.focus = true; InputMode.ReturnFocus(tile) } }");
    Press({Qt::Key_Return});
    EXPECT_EQ(window->activeFocusItem()->property("text"), "Refresh");
}

TEST_F(Controls, ShowsProgressInWholePercent) {
    const std::pair<double, int> cases[] = {{0, 0},   {0.29, 29}, {0.4567, 45}, {0.999, 99},
                                            {1, 100}, {1.5, 100}, {-0.2, 0},    {qQNaN(), 0}};
    Show("ProgressRing { objectName: 'ring' }");
    auto* ring = window->findChild<QQuickItem*>("ring");
    for (const auto& [value, percent] : cases) {
        ring->setProperty("value", value);
        EXPECT_TRUE(FindByText(ring, QString("%1%").arg(percent))) << value;
        EXPECT_TRUE(Eventually([&] {
            const QColor top = TakePicture(*window, QString("control-ring-%1").arg(percent)).pixelColor(50, 3);
            return (top.green() > 200) == (percent > 0);
        })) << value;
    }
}

TEST_F(Controls, ATileThatPlaysIsDeletedWithoutComplaints) {
    Show("MediaTile { width: 200; playing: true }");
    window.reset();
}
