#include <App/Pages/Commands/ShareMenu.h>
#include <App/Popups/Dialogs.h>
#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/PrivateBus.h>

#include <QScopeGuard>

using namespace Tavu;

TEST(ShareMenu, SaysThatThereIsNoMailProgram) {
    const PrivateBus bus;
    const auto end = qScopeGuard([path = qgetenv("PATH")] { qputenv("PATH", path); });
    qputenv("PATH", "/nowhere");  // this machine may have one
    const auto dialogs = Async::Make<Dialogs>();
    const auto menu = MakeShareMenu(ShareData(*ReadItem("<Video title='Snow'/>")));
    emit menu.back()->triggered({});
    ASSERT_TRUE(Eventually([&] { return dialogs->Shown(); }));
    EXPECT_EQ(dialogs->Shown()->content, "No email app accepted the message.");
    dialogs->Shown()->Answer(0);
}
