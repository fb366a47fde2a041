#pragma once

#include <App/Pages/PageBase.h>

namespace Tavu {

/// Leads from the page of a season or an episode to those of its neighbours. Behind the last comes the first.
class SiblingCommands : public Async::Object {
public:
    /// The commands come first in the heading of `page`, which has this one.
    SiblingCommands(PageBase& page, const QString& previous, const QString& next);

    /// The next one with an offset of 1, the one before with -1. Nothing happens when a player is meant.
    Async::Task<> GoAsync(int offset, PageBase::PlayerType type = {});

private:
    Async::Task<> GoToSiblingAsync(int offset);

    PageBase& page_;
};

}  // namespace Tavu
