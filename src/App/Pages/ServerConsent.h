#pragma once

#include <Async/Task.h>
#include <Platform/Process/ProcessWide.h>

#include <memory>

namespace TavuNet {
class TavuServer;
}

namespace Tavu {

/// Lets a page that could not be loaded offer what its server needs: the user's consent to plain http. Main thread
/// only.
class IServerConsent : public Platform::ProcessWide<IServerConsent> {
public:
    virtual ~IServerConsent() = default;

    /// Asks for the consent, and makes this the primary server if the user gives it.
    virtual Async::Task<> AskToConnectAsync(std::shared_ptr<TavuNet::TavuServer> server) = 0;
};

}  // namespace Tavu
