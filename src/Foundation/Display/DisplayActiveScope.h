#pragma once

#include <Async/Completion.h>

namespace Tavu {

/// The display stays on while one of these lives, in whatever part of the application. Any thread.
class DisplayActiveScope {
public:
    DisplayActiveScope();

private:
    Async::Deferral request_;  ///< shared by all
};

}  // namespace Tavu
