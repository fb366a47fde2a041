#pragma once

#include <Async/Completion.h>
#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>
#include <Foundation/RemoteControl/RemotePlayer.h>

/// What plays moves with the user when he selects another player. Both keep the deferral of that change until another
/// one may come. Main thread only.
namespace Tavu {

class PageBase;

/// From this device to `player`, which may be busy: then the user chooses what goes on there. `state` is how it played
/// here.
Async::Task<> GoOnThereAsync(PageBase& page, RemotePlayer player, PlayQueuePageNavigationParams playing,
                             TavuNet::TimelineState state, Async::Deferral deferral);

/// Back from `player`, which was left or lost, if the user wants that. Otherwise a page that controls it has nothing to
/// show any more, and goes.
Async::Task<> GoOnHereAsync(PageBase& page, RemotePlayer player, PlayQueuePageNavigationParams playing,
                            Async::Deferral deferral);

}  // namespace Tavu
