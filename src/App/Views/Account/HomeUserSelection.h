#pragma once

#include <App/Views/Account/SwitchHomeUserAccountPopup.h>
#include <Platform/Process/ProcessWide.h>

namespace Tavu {

/// Decides when to ask who of the home sits there, and what follows. Main thread only.
class HomeUserSelection : public Async::Object, public Platform::ProcessWide<HomeUserSelection> {
public:
    using Initiative = SwitchHomeUserAccountPopup::Initiative;

    /// True when the account may be used: there was nothing to choose, or somebody was chosen. Leaving the question
    /// without an answer ends the application; false then, and when the question lost its meaning.
    Async::Task<bool> SelectHomeUserAccountAsync(Initiative initiative);
    /// The account is locked first, so that whoever sits there now needs his PIN.
    void SwitchUser();

    bool IsAsking() const { return popup_ != nullptr; }
    void Close() {
        if (popup_) popup_->Close();
    }

private:
    std::shared_ptr<SwitchHomeUserAccountPopup> popup_;
};

}  // namespace Tavu
