#pragma once

namespace Tavu::AsyncSynchronizationContext {

/// Makes the calling thread log and report failures in work that was posted to it, and go on. The thread needs an event
/// loop (`Async::Home::Declare`).
void Register();

}  // namespace Tavu::AsyncSynchronizationContext
