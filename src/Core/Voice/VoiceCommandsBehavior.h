#pragma once

#include <Async/Scope.h>
#include <Core/Application/ApplicationBehavior.h>

#include <optional>

namespace TavuNet {
class TavuClient;
class TavuServerManager;
}  // namespace TavuNet

namespace Tavu {

class Preferences;

/// Tells the voice assistant which sentences Tavu understands, and what the user's libraries and playlists are called.
class VoiceCommandsApplicationBehavior : public ApplicationBehavior, public Async::Object {
public:
    VoiceCommandsApplicationBehavior(const Preferences& preferences, const TavuNet::TavuServerManager& manager)
        : preferences_(preferences), manager_(manager) {}

    void OnInitializingProcess() override;
    void OnCurrentUserChanged() override;

private:
    Async::Task<> SetUpAsync(std::stop_token token);
    Async::Task<> ForgetUserAsync(std::stop_token token);
    void RefreshForUser();
    /// Refreshes them as soon as the primary server can be reached.
    void RefreshPhraseLists();
    void RefreshIfDue();
    Async::Task<> RefreshPhraseListsAsync(std::shared_ptr<const TavuNet::TavuClient> client, std::stop_token token);

    const Preferences& preferences_;
    const TavuNet::TavuServerManager& manager_;
    bool isSetUp_ = false;
    bool isRefreshDue_ = false;
    std::optional<Async::Scope> refresh_;
    std::optional<Async::Task<>> refreshing_;
};

}  // namespace Tavu
