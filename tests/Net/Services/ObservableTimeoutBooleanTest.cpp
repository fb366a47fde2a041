#include <Net/Services/ObservableTimeoutBoolean.h>

#include <Support/Await.h>

using namespace std::chrono_literals;

TEST(ObservableTimeoutBoolean, TurnsItselfOffOnceItsTimeIsOver) {
    Async::ManualClock clock;
    const auto logging = Async::Make<TavuNet::ObservableTimeoutBoolean>(20min, clock);
    QList<bool> changes;
    QObject::connect(logging.get(), &TavuNet::ObservableTimeoutBoolean::valueChanged,
                     [&](bool value) { changes << value; });

    logging->SetValue(true);
    clock.Advance(15min);
    logging->SetValue(true);  // does not extend the time
    EXPECT_EQ(logging->Remaining(), 5min);

    logging->SetValue(false);
    logging->SetValue(true);
    clock.Advance(6min);  // the first period would be over
    EXPECT_TRUE(logging->Value());
    EXPECT_EQ(logging->Remaining(), 14min);

    clock.Advance(14min);
    EXPECT_TRUE(Eventually([&] { return !logging->Value(); }));
    EXPECT_EQ(logging->Remaining(), 0min);
    EXPECT_EQ(changes, QList<bool>({true, false, true, false}));
}

TEST(TimeoutHelper, IsNeverLessThanZero) {
    Async::ManualClock clock;
    const TavuNet::TimeoutHelper limit(10s, clock);
    clock.Advance(9s);
    EXPECT_EQ(limit.Remaining(), 1s);
    clock.Advance(2s);
    EXPECT_EQ(limit.Remaining(), 0s);
}
