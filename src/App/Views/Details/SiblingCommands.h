#pragma once

#include <App/Pages/PageBase.h>

namespace Tavu {

/// The commands "Previous" and "Next", which lead from a season or episode to its neighbours. After the last one comes
/// the first.
class SiblingCommands : public Async::Object {
public:
    /// Inserts the commands before all others in the heading of `page`, which owns this object.
    SiblingCommands(PageBase& page, const QString& previous, const QString& next);

    /// `SkipNext` and `StepForward` open the next season or episode, all other orders the previous one.
    Async::Task<> ObeyAsync(PlayerOrder::Any order);

private:
    PageBase& page_;
};

}  // namespace Tavu
