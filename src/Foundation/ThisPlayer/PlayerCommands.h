#pragma once

#include "PlayerCommand.h"

#include <Async/Task.h>

namespace Tavu {

/// Lets the current page carry out a command of the sections "playback", "mirror", "navigation" and "application".
/// Returns the HTTP status for the controller. Passes on the exceptions of the page, and throws a
/// `std::invalid_argument` for an invalid number. Main thread only.
///
/// Any device can send commands. A server that a command names gets the token from the command or, if the user knows
/// that server, the user's own. An address from a command never gets a token of the user's.
Async::Task<int> ExecutePlayerCommandAsync(PlayerCommand command, std::stop_token token);

/// A parameter as a number, 0 when it is missing. Fails with a `std::invalid_argument` for any other text.
qint64 GetInteger(const TavuNet::QueryStringBuilder& query, const char* name);

}  // namespace Tavu
