#pragma once

#include "PlayerCommand.h"

#include <Async/Task.h>

namespace Tavu {

/// Has the page that the user is on carry out a command of the sections "playback", "mirror", "navigation" and
/// "application". Returns the status for the controller. Fails with what the page says, and for a number that is none
/// with a `std::invalid_argument`. Main thread only.
///
/// Strangers send commands. The server that one names gets the token that came with the command or, when the user knows
/// that server, his own; but no address that a command names gets a token of the user's.
Async::Task<int> ExecutePlayerCommandAsync(PlayerCommand command, std::stop_token token);

/// A parameter as a number, 0 when it is missing. Fails with a `std::invalid_argument` for any other text.
qint64 GetInteger(const TavuNet::QueryStringBuilder& query, const char* name);

}  // namespace Tavu
