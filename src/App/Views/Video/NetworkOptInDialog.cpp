#include "NetworkOptInDialog.h"

#include <App/Popups/Dialogs.h>

namespace Tavu {

namespace {

QString GetTitle(TavuNet::NetworkBehavior behavior) {
    switch (behavior) {
        case TavuNet::NetworkBehavior::Conservative: return QObject::tr("You are using a metered network");
        case TavuNet::NetworkBehavior::OptInRoaming: return QObject::tr("You are using a roaming network");
        case TavuNet::NetworkBehavior::OptInOverDataLimit: return QObject::tr("Your data plan is over its limit");
        default: return {};
    }
}

}  // namespace

Async::Task<NetworkUsageOptIn> ShowNetworkOptInDialogAsync(TavuNet::NetworkBehavior behavior, std::stop_token token) {
    using enum NetworkUsageOptIn;
    return Dialogs::AskAsync(Question<NetworkUsageOptIn>{
        .name = "NetworkOptInDialog",
        .title = GetTitle(behavior),
        .content = QObject::tr("Do you want to limit the bandwidth used during playback by reducing quality?"),
        .commands = {{QObject::tr("Play with full quality"), ProceedWithFullQuality},
                     {QObject::tr("Play with limited quality"), ProceedWithLimitedQuality},
                     {QObject::tr("Stop"), Stop}},
        .defaultOutcome = Stop,
        .token = std::move(token)});
}

}  // namespace Tavu
