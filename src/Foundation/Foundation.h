#pragma once

#include <Foundation/Display/DisplayInfoService.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Lifetime/ExtendedExecutionManager.h>
#include <Net/Services/ServiceRepository.h>

namespace Tavu {

/// What of this room exists once in each process, in the order in which it leans on each other.
struct Foundation {
    Foundation() { TavuNet::ServiceRepository::RegisterService<IDisplayInfoService>(display); }

    AppLifetimeStatus lifetime;
    EventManager events;
    ExtendedExecutionManager extendedExecution;
    const std::shared_ptr<DisplayInfoService> display = std::make_shared<DisplayInfoService>();
};

}  // namespace Tavu
