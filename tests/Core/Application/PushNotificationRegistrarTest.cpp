#include <Core/Application/PushNotificationRegistrar.h>
#include <Foundation/Process.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <StandIn/AccountService.h>
#include <Support/Await.h>

using namespace TavuNet;

namespace {

struct Channel : Platform::PushChannel {
    Async::Task<QUrl> CreateAsync() override { co_return QUrl("https://push.example/7?key=a%2Fb"); }
};

QString Token() { return TavuDefaultHttpHeaders::Current().deviceNotificationToken; }

}  // namespace

TEST(PushNotificationRegistrar, TellsServersWhereAndRefreshesWhatTheyReport) {
    StandIn::AccountService service;
    Tavu::Process process(Tavu::ProcessRole::Window, LogIdentifier::Tavu);
    MyTavuHosts::Initialize({.accountServices = {service.Url().toString()}});

    const auto none = Async::Make<Platform::PushChannel>();
    Async::Make<Tavu::PushNotificationRegistrar>(*none)->OnInitializingProcess();
    EXPECT_EQ(Token(), "") << "a Linux desktop";

    const auto channel = Async::Make<Channel>();
    const auto registrar = Async::Make<Tavu::PushNotificationRegistrar>(*channel);
    registrar->OnInitializingProcess();
    EXPECT_EQ(Token(), "https://push.example/7?key=a%2Fb");

    Await(process.syncLists->InitializeAsync());
    const auto asked = [&] { return service.Log("/devices/*/sync_items").size(); };
    emit channel->received("action=syncItemCompleted");
    Async::Home::Settle();
    EXPECT_EQ(asked(), 0) << "nobody is signed in";
    process.serverManager->SetMyTavuAccount({.userName = "jane", .accessToken = "jane-1", .id = 1},
                                            AccountChange::SignedIn);
    Async::Home::Settle();
    const auto before = asked();
    emit channel->received("action=friendAccepted");
    emit channel->received("action=syncItemDeleted");
    EXPECT_TRUE(Eventually([&] { return asked() == before + 1; }));
    process.End();
}
