#include <Net/Account/MyTavuHosts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Discovery/MyTavuDiscovery.h>
#include <Net/Http/QueryString.h>
#include <Net/Tools/Text.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <Support/Await.h>
#include <Support/FakeInternet.h>
#include <Support/FakeNetwork.h>

#include <random>

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr std::array users = {"jane", "tom", "mia"};  // in the order of their ids, from 1
constexpr auto pin = "4711";

/// A home whose users sign in, out and over each other while the answers of the service are under way.
///
/// Tokens speak for themselves: "jane-7" is the one that Jane got with her seventh sign-in, "jane-7@den" hers for the
/// server in the den.
class RestlessHome {
public:
    explicit RestlessHome(unsigned seed) : random_(seed) {
        MyTavuHosts::Initialize({.accountServices = {"https://account.example"}});
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
        QObject::connect(&manager_, &TavuServerManager::myTavuAccountChanged,
                         [this](AccountChange change) { OnChanged(change); });
        QObject::connect(&manager_, &TavuServerManager::myTavuUnauthorizedError, [this] {
            EXPECT_TRUE(refusedTokens_.contains(manager_.MyTavuAccount().accessToken)) << "that was somebody else";
        });
    }

    void DoSomething() {
        constexpr auto limit = 15s;
        auto& session = manager_.Session();
        const bool isSignedIn = manager_.MyTavuAccount().IsSignedIn();
        switch (Any(8)) {
            case 0:
                if (!isSignedIn) break;
                ++expectedChanges_;
                isRequested_ = false;
                session.SignOutMyTavu();
                break;
            case 1:
                isRequested_ = true;
                Count(session.SignInMyTavuAsync(users[Any(3)], "password", MyTavuSession::PinLock::Open, limit));
                break;
            case 2:
            case 3:
                if (!isSignedIn) break;
                isRequested_ = true;
                Count(session.SwitchHomeUserAsync(1 + Any(3), Any(4) ? pin : "0000", limit));
                break;
            case 4: LogExceptionIfFaulted(session.TryRefreshMyTavuAccountAsync()); break;
            case 5:
                expectedChanges_ += isSignedIn;
                if (manager_.MyTavuAccount().isLocked) EXPECT_TRUE(manager_.TryUnlockMyTavuAccount(pin));
                else manager_.LockMyTavuAccount();
                break;
            case 6:  // as happens all the time, whoever is there
                for (const auto& server : manager_.AllServers())
                    LogExceptionIfFaulted(
                        server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, {}));
                break;
            default: LogExceptionIfFaulted(discovery_->DiscoverMyTavuDevicesAsync(limit));
        }
        Check();
        clock_.Advance(std::chrono::milliseconds(Any(60)));
        Check();
    }

    void Finish() {
        clock_.Advance(1min);
        Check();
        EXPECT_EQ(changes_, expectedChanges_) << "each is announced once";
        EXPECT_EQ(running_, 0);
        EXPECT_FALSE(manager_.IsDiscoveringServers());
    }

private:
    int Any(int limit) { return std::uniform_int_distribution(0, limit - 1)(random_); }

    void Count(Async::Task<> task) {
        static_cast<void>([](Async::Task<> task, RestlessHome* self) -> Async::Task<> {
            ++self->running_;
            try {
                co_await task;
                ++self->expectedChanges_;
            } catch (const std::exception&) {
                // A wrong PIN, or somebody wants something else now.
            }
            --self->running_;
        }(std::move(task), this));
    }
    void OnChanged(AccountChange change) {
        // Each refused request refreshes the account.
        if (change != AccountChange::Updated) ++changes_;
        const MyTavuAccount& account = manager_.MyTavuAccount();
        EXPECT_FALSE(account == last_ && account.isLocked == last_.isLocked) << "there was something to tell";
        if (change == AccountChange::Updated) EXPECT_EQ(account.isLocked, last_.isLocked);
        if (account.accessToken != last_.accessToken) endedTokens_ << last_.accessToken;
        if (IsAnotherUser(change) && account.IsSignedIn())
            EXPECT_TRUE(isRequested_) << qPrintable(account.userName) << " is back";
        last_ = account;
    }

    /// Nobody's token is where it does not belong.
    void Check() {
        const auto& account = manager_.MyTavuAccount();
        for (const KnownDevices* known : {static_cast<const KnownDevices*>(&manager_), Published()})
            for (const auto& server : known->AllServers())
                for (const auto& connection : server->Connections())
                    EXPECT_EQ(OwnerOf(connection->accessToken), account.IsSignedIn() ? account.userName : "nobody");
    }
    const KnownDevices* Published() {
        published_ = TavuServerManager::Published();
        return published_.get();
    }
    static QString OwnerOf(const QString& token) { return token.isEmpty() ? "nobody" : token.section('-', 0, 0); }

    FakeInternet::Answer Answer(const QNetworkRequest& request, const QByteArray& body) {
        const QUrl url = request.url();
        QString token = QString::fromLatin1(request.rawHeader("X-Tavu-Token"));
        if (token.isEmpty()) token = ParseQueryString(url.toString(QUrl::FullyEncoded)).Get("X-Tavu-Token");
        const auto late = std::chrono::milliseconds(Any(50));
        if (url.host() != "account.example") {
            const QString server = url.host().section('.', 0, 0);
            if (!token.isEmpty()) {
                EXPECT_EQ(token.section('@', 1), server) << "each has a token of its own";
                EXPECT_EQ(OwnerOf(token), manager_.MyTavuAccount().userName);
            }
            return {.body = "<MediaContainer machineIdentifier='" + server.toUtf8() +
                            "' version='3.2.0.14' friendlyName='Server'/>",
                    .late = late};
        }
        EXPECT_FALSE(token.contains('@')) << qPrintable(token);
        if (url.path() == "/users/sign_in.xml")
            return {.body = Describe(ParseQueryString('?' + QString::fromUtf8(body)).Get("user[login]")), .late = late};
        EXPECT_FALSE(endedTokens_.contains(token)) << qPrintable(token) << " is not signed in any more";
        if (!Any(20)) {
            refusedTokens_ << token;
            return {.status = 401, .late = late};
        }
        const QString user = OwnerOf(token);
        if (url.path() == "/users/account.xml") return {.body = Describe(user, token), .late = late};
        if (url.path() == "/api/home/users")
            return {.body = "<MediaContainer><User id='1' admin='1'/><User id='2'/><User id='3'/></MediaContainer>",
                    .late = late};
        if (url.path().endsWith("/switch")) {
            if (body != QByteArray("pin=") + pin) return {.status = 403, .late = late};
            return {.body = Describe(users[std::size_t(url.path().section('/', 4, 4).toInt() - 1)]), .late = late};
        }
        EXPECT_EQ(url.path(), "/tms/resources.xml");
        return {.body = Devices(user, token), .late = late};
    }

    /// A new session, or one under a title that the user changes all the time.
    QByteArray Describe(const QString& user, QString token = {}) {
        if (token.isEmpty()) token = QStringLiteral("%1-%2").arg(user).arg(++sessions_);
        const auto id = std::ranges::find(users, user) - users.begin() + 1;
        return QStringLiteral(
                   "<user id='%1' home='1' pin='%2' title='%3'><username>%4</username>"
                   "<authentication-token>%5</authentication-token></user>")
            .arg(id)
            .arg(ToSha256(pin + token))
            .arg(Any(2))
            .arg(user, token)
            .toUtf8();
    }

    /// Everybody sees the attic, and one more server that only he may use; both are at another place now and then.
    QByteArray Devices(const QString& user, const QString& token) {
        QString list = "<MediaContainer>";
        for (const QString& name : {QStringLiteral("attic"), "of" + user})
            list += QStringLiteral(
                        "<Device clientIdentifier='%1' name='%1' provides='server' presence='1' home='1' "
                        "accessToken='%2@%1'><Connection protocol='https' address='%1.place%3.example' "
                        "port='443'/></Device>")
                        .arg(name, token)
                        .arg(Any(2));
        return (list + "</MediaContainer>").toUtf8();
    }

    std::mt19937 random_;
    Async::ManualClock clock_;
    const FakeNetwork network_{{.internetConnection = Platform::ConnectionProfile{
                                    .connectivity = Platform::ConnectivityLevel::InternetAccess}}};
    const FakeInternet internet_{clock_,
                                 [this](const auto& request, const auto& body) { return Answer(request, body); }};
    TavuServerManager manager_;
    const std::shared_ptr<MyTavuDiscovery> discovery_ = Async::Make<MyTavuDiscovery>(manager_);
    std::shared_ptr<const KnownDevices> published_;

    int sessions_ = 0;
    QSet<QString> endedTokens_, refusedTokens_;
    bool isRequested_ = false;  ///< somebody asked to be signed in, and did not sign out since
    MyTavuAccount last_;
    int changes_ = 0, expectedChanges_ = 0, running_ = 0;
};

}  // namespace

class MyTavuSessionStressTest : public testing::TestWithParam<unsigned> {};

TEST_P(MyTavuSessionStressTest, KeepsUsersApartWhateverTheyDo) {
    RestlessHome home(GetParam());
    for (int i = 0; i < 625 && !HasFailure(); ++i) home.DoSomething();
    home.Finish();
}
INSTANTIATE_TEST_SUITE_P(Seeds, MyTavuSessionStressTest, testing::Range(1u, 17u));
