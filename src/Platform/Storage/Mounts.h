#pragma once

#include <functional>

class QObject;

namespace Platform {

/// Calls `changed` whenever a disk was mounted or unmounted, as long as `receiver` lives.
void FollowMounts(QObject* receiver, std::function<void()> changed);

}  // namespace Platform
