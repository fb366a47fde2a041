#pragma once

#include <App/Views/Account/SwitchHomeUserAccountPopup.h>
#include <Platform/Process/ProcessWide.h>

namespace Tavu {

/// Asks which user of the home is using this device, and leaves the pages of the former user when that is another one.
/// Main thread only.
class HomeUserSelection : public Async::Object, public Platform::ProcessWide<HomeUserSelection> {
public:
    using Initiative = SwitchHomeUserAccountPopup::Initiative;

    /// True when the account may be used: there was nothing to choose, or a user was chosen. False when the question
    /// was closed without an answer, which ends the application; after a sign-out or during a suspension it does not.
    Async::Task<bool> SelectHomeUserAccountAsync(Initiative initiative);
    /// Locks the account first, so that going on as the same user needs the PIN, too, even after a restart.
    void SwitchUser();

    /// False while the user interface begins or ends.
    static bool IsAsking() { return Current() && Current()->popup_; }
    void Close() {
        if (popup_) popup_->Close();
    }

private:
    std::shared_ptr<SwitchHomeUserAccountPopup> popup_;
};

}  // namespace Tavu
