#include <Support/Places.h>
#include <gtest/gtest.h>

#include <QProcess>

TEST(CommandLine, AnswersInTheTerminal) {
    const struct {
        const char* option;
        int status;
        const char *output, *error;
    } cases[] = {
        {"--help", EXIT_SUCCESS, "Usage: tavu", ""},
        {"--version", EXIT_SUCCESS, "Tavu 4.", ""},
        {"--colour", EXIT_FAILURE, "", "tavu: unknown option --colour"},
    };
    for (const auto& [option, status, output, error] : cases) {
        QProcess tavu;
        tavu.start(BuiltFile("src/App/tavu"), {option});
        ASSERT_TRUE(tavu.waitForFinished()) << option;
        EXPECT_EQ(tavu.exitCode(), status) << option;
        EXPECT_TRUE(tavu.readAllStandardOutput().startsWith(output)) << option;
        EXPECT_TRUE(tavu.readAllStandardError().contains(error)) << option;
    }
}

TEST(CommandLine, SaysWhatIsWrongWithoutADisplay) {
    for (const auto& [argument, error] : {std::pair("", "no display found"), {"--colour", "unknown option"}}) {
        QProcess tavu;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", "xcb");
        environment.insert("DISPLAY", ":none");
        tavu.setProcessEnvironment(environment);
        tavu.start(BuiltFile("src/App/tavu"), {argument});
        ASSERT_TRUE(tavu.waitForFinished()) << argument;
        EXPECT_EQ(tavu.exitStatus(), QProcess::NormalExit) << argument;
        EXPECT_EQ(tavu.exitCode(), EXIT_FAILURE) << argument;
        EXPECT_TRUE(tavu.readAllStandardError().contains(error)) << argument;
    }
}
