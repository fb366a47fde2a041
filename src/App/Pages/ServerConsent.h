#pragma once

#include <Async/Task.h>
#include <Platform/Process/ProcessWide.h>

#include <QString>

#include <memory>
#include <stop_token>

namespace TavuNet {
class TavuServer;
}

namespace Tavu {

/// Lets whatever has failed offer what its server needs: the user's consent to plain http. Main thread only.
class IServerConsent : public Platform::ProcessWide<IServerConsent> {
public:
    virtual ~IServerConsent() = default;

    /// Null when the consent would not help: the server has it, or is closed for another reason.
    static IServerConsent* For(const std::shared_ptr<TavuNet::TavuServer>& server);

    /// Asks for the consent, and makes this the primary server if the user gives it.
    virtual Async::Task<> AskToConnectAsync(std::shared_ptr<TavuNet::TavuServer> server) = 0;
};

/// Tells the user why something has failed that he wanted from this server. Where only his consent is missing, offers
/// to give it: then returns true, and the same may work now.
Async::Task<bool> TellOfFailureAsync(QString title, QString text, QString serverId, std::stop_token token);

}  // namespace Tavu
