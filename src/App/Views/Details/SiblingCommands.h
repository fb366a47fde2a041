#pragma once

#include <App/Pages/PageBase.h>

namespace Tavu {

/// Leads from the page of a season or an episode to those of its neighbours. Behind the last comes the first.
class SiblingCommands : public Async::Object {
public:
    /// The commands come first in the heading of `page`, which has this one.
    SiblingCommands(PageBase& page, const QString& previous, const QString& next);

    /// A skip or a step forward leads to the next one, one of the others to the one before.
    Async::Task<> ObeyAsync(PlayerOrder::Any order);

private:
    PageBase& page_;
};

}  // namespace Tavu
