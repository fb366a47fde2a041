#pragma once

namespace Tavu::AsyncSynchronizationContext {

/// From now on a failure in work that was posted to the calling thread is logged and reported, and the thread goes on.
/// The thread needs an event loop (`Async::Home::Declare`).
void Register();

}  // namespace Tavu::AsyncSynchronizationContext
