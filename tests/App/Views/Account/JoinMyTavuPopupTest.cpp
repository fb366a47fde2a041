#include <App/Views/Account/JoinMyTavuPopup.h>

#include <QSignalSpy>

#include <gtest/gtest.h>

TEST(JoinMyTavuPopup, ComparesThePasswordsWhileTheyAreTyped) {
    const auto form = Async::Make<Tavu::JoinMyTavuPopup>();
    const struct {
        const char* password;
        const char* password2;
        bool isRight;
    } steps[] = {
        {"", "s", true},  // the first one may come later
        {"secret", "", true},
        {"secret", "sec", true},
        {"secret", "set", false},
        {"secret", "secrets", false},
        {"secret", "secret", true},
        {"secre", "secret", false},
    };
    for (const auto& [password, password2, isRight] : steps) {
        form->SetPassword(password);
        form->SetPassword2(password2);
        EXPECT_EQ(form->ErrorText().isEmpty(), isRight) << password << " " << password2;
    }
    form->SetPassword2("sec");
    form->SetPassword("secret");
    EXPECT_FALSE(form->ErrorText().isEmpty()) << "a change of the first password comes after the second was typed";
}

TEST(JoinMyTavuPopup, IsReadyWhenAllIsFilledIn) {
    const auto form = Async::Make<Tavu::JoinMyTavuPopup>();
    const QSignalSpy changes(form.get(), &Tavu::FormPopup::formChanged);
    form->SetUsername("ada");
    form->SetPassword("secret");
    form->SetPassword2("secret");
    EXPECT_FALSE(form->CanSend());
    form->SetEmailAddress("ada@example.org");
    EXPECT_TRUE(form->CanSend());
    EXPECT_EQ(changes.count(), 4) << "the buttons follow each of them";
}
