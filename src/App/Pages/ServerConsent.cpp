#include "ServerConsent.h"

#include <App/Popups/Dialogs.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

using namespace TavuNet;

IServerConsent* IServerConsent::For(const std::shared_ptr<TavuServer>& server) {
    const bool isMissing = server && server == TavuServerManager::Current()->PrimaryServer() &&
                           JudgeAccess(*server) == ServerAccess::InsecureNotAllowed;
    return isMissing ? Current() : nullptr;
}

Async::Task<bool> TellOfFailureAsync(QString title, QString text, QString serverId, std::stop_token token) {
    const auto server = TavuServerManager::Current()->FindServer(serverId);
    auto* consent = IServerConsent::For(server);
    if (!consent) {
        co_await ShowSimpleDialogAsync(title, text, token);
        co_return false;
    }
    enum class Answer { Cancel, Connect };
    using enum Answer;
    const auto answer = co_await Dialogs::AskAsync<Answer>(
        {.name = "ServerConsentDialog",
         .title = title,
         .content = text,
         .commands = {{QObject::tr("Connect"), Connect}, {QObject::tr("Cancel"), Cancel}},
         .defaultOutcome = Cancel,
         .suggested = Connect,
         .token = token});
    if (answer != Connect) co_return false;
    co_await consent->AskToConnectAsync(server).Ended();
    co_return !token.stop_requested() && JudgeAccess(*server) == ServerAccess::Open;
}

}  // namespace Tavu
