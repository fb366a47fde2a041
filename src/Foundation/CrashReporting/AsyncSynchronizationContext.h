#pragma once

namespace Tavu::AsyncSynchronizationContext {

/// From now on a failure in work that was posted to the calling thread becomes a crash report, and the thread goes on.
/// The thread needs an event loop (`Async::Home::Declare`).
void Register();

}  // namespace Tavu::AsyncSynchronizationContext
