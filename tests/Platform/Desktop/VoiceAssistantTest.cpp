#include <Platform/Desktop/VoiceAssistant.h>
#include <Support/Await.h>

using namespace Platform;

namespace {

/// A user who has typed all answers already.
struct Terminal {
    explicit Terminal(QByteArrayView typed) {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        EXPECT_EQ(write(ends[1], typed.data(), typed.size()), typed.size());
        close(ends[1]);
        input = ends[0];
        assistant = Async::Make<TerminalVoiceAssistant>("", input, output);
    }
    ~Terminal() {
        close(input);
        fclose(output);
    }
    QByteArray Shown() {
        QByteArray text(ftell(output), '\0');
        rewind(output);
        EXPECT_EQ(fread(text.data(), 1, text.size(), output), std::size_t(text.size()));
        return text;
    }

    int input = -1;
    std::FILE* const output = std::tmpfile();
    std::shared_ptr<VoiceAssistant> assistant;
};

}  // namespace

TEST(TerminalVoiceAssistant, AsksUntilTheAnswerMakesSense) {
    const VoiceQuestion question{.message = {"Which?", ""},
                                 .repeatMessage = {"One of these", ""},
                                 .tiles = {{.title = "1. Salt", .secondLine = "2019"}, {.title = "2. \x1b[2J\nSalt"}}};
    const std::pair<const char*, std::optional<int>> choices[] = {
        {"2\n", 1}, {"pepper\n0\n3\n1\n", 0}, {"1", 0}, {"2.\n", 1}, {"", std::nullopt}, {"x\n", std::nullopt}};
    for (const auto& [typed, choice] : choices)
        EXPECT_EQ(Await(Terminal(typed).assistant->ChooseAsync(question, {})), choice) << typed;

    const std::pair<const char*, std::optional<bool>> answers[] = {
        {"yes\n", true}, {"Y\n", true}, {"Yes.\n", true}, {"\nmaybe\nn\n", false}, {"yesterday\n", std::nullopt}};
    for (const auto& [typed, answer] : answers)
        EXPECT_EQ(Await(Terminal(typed).assistant->ConfirmAsync(question, {})), answer) << typed;

    Terminal terminal("3\n2\n1\n");
    Await(terminal.assistant->ChooseAsync(question, {}));
    EXPECT_EQ(Await(terminal.assistant->ChooseAsync(question, {})), 0) << "the next line is for the next question";
    const QByteArray asked = "Which?\n  1. Salt, 2019\n  2.  [2J Salt\nNumber: ";
    EXPECT_EQ(terminal.Shown(), asked + "One of these\nNumber: " + asked);
}
