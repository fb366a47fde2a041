#pragma once

#include <Async/Completion.h>

namespace Tavu {

/// Keeps the display on while at least one instance exists in the application. Any thread.
class DisplayActiveScope {
public:
    DisplayActiveScope();

private:
    Async::Deferral request_;  ///< shared by all instances
};

}  // namespace Tavu
