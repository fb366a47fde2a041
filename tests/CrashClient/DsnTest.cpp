#include <CrashClient/Dsn.h>

#include <gtest/gtest.h>

#include <stdexcept>

TEST(Dsn, TellsWhereReportsGo) {
    for (const auto& [dsn, project, store] : {
             std::tuple("https://public:secret@crash.example/42", "42", "https://crash.example:443/api/42/store/"),
             std::tuple("http://public:secret@[::1]:9000/sentry/42", "42", "http://[::1]:9000/sentry/api/42/store/"),
             std::tuple("https://public:secret@crash.example/42/", "", "https://crash.example:443/42/api//store/"),
         }) {
        const CrashClient::Dsn parsed(dsn);
        EXPECT_EQ(parsed.publicKey, "public") << dsn;
        EXPECT_EQ(parsed.privateKey, "secret") << dsn;
        EXPECT_EQ(parsed.projectID, project) << dsn;
        EXPECT_EQ(parsed.sentryUri.toEncoded(), store) << dsn;
    }
}

TEST(Dsn, RefusesWhatIsNoneAndKeepsTheSecretToItself) {
    for (const char* dsn : {"", "  ", "/42", "https://public@crash.example/42", "public:secret@crash.example/42"}) {
        try {
            CrashClient::Dsn{dsn};
            ADD_FAILURE() << dsn;
        } catch (const std::invalid_argument& error) {
            EXPECT_EQ(std::string(error.what()).find("secret"), std::string::npos);
        }
    }
}
