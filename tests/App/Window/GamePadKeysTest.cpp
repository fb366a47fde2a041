#include <App/Window/GamePadKeys.h>
#include <Support/Await.h>

#include <QKeyEvent>
#include <QMetaEnum>
#include <QTest>
#include <QWindow>

using namespace std::chrono_literals;
using Button = Platform::GamePads::Button;

/// A window that records its key events: "+Up *Up -Up" for a key that was held until it was repeated.
class GamePadKeys : public testing::Test, public QWindow {
protected:
    void SetUp() override {
        show();
        requestActivate();
        ASSERT_TRUE(QTest::qWaitForWindowActive(this));
    }
    void keyPressEvent(QKeyEvent* event) override { Write(event->isAutoRepeat() ? '*' : '+', *event); }
    void keyReleaseEvent(QKeyEvent* event) override { Write('-', *event); }

    void Write(char what, const QKeyEvent& event) {
        const char* name = QMetaEnum::fromType<Qt::Key>().valueToKey(event.key());
        typed += QString(" %1%2").arg(what).arg(name ? name + 4 : "?");
    }
    void Press(Button button) { emit pads.changed(button, true); }
    void LetGo(Button button) { emit pads.changed(button, false); }
    std::string Typed() {
        QCoreApplication::processEvents();
        return std::exchange(typed, {}).trimmed().toStdString();
    }

    Async::ManualClock clock;
    Platform::GamePads pads;
    const std::shared_ptr<Tavu::GamePadApplicationBehavior> keys =
        Async::Make<Tavu::GamePadApplicationBehavior>(*this, pads, clock);
    QString typed;
};

TEST_F(GamePadKeys, RepeatTheArrowsAlone) {
    Press(Button::Down);
    clock.Advance(399ms);
    EXPECT_EQ(Typed(), "+Down");
    clock.Advance(101ms);
    EXPECT_EQ(Typed(), "*Down *Down");
    LetGo(Button::Down);
    clock.Advance(5s);
    EXPECT_EQ(Typed(), "-Down");

    Press(Button::A);
    clock.Advance(5s);
    LetGo(Button::A);
    Press(Button::B);
    LetGo(Button::B);
    EXPECT_EQ(Typed(), "+Return -Return +Escape -Escape");
    Press(Button::Menu);
    LetGo(Button::Menu);
    EXPECT_EQ(Typed(), "+Menu -Menu") << "nothing else opens the menu of an entry";
}

TEST_F(GamePadKeys, FollowTheThumbFromOneWayToTheNext) {
    Press(Button::Right);
    Press(Button::Down);
    LetGo(Button::Right);
    clock.Advance(400ms);
    LetGo(Button::Down);
    EXPECT_EQ(Typed(), "+Right -Right +Down *Down -Down");
}

TEST_F(GamePadKeys, AreForTheActiveWindowOnly) {
    Press(Button::Left);
    keys->OnActivated(false);
    clock.Advance(5s);
    EXPECT_EQ(Typed(), "+Left -Left");

    QWindow other;
    other.show();
    other.requestActivate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    Press(Button::A);
    LetGo(Button::A);
    EXPECT_EQ(Typed(), "");
}
