#include "Mounts.h"

#include <QSocketNotifier>

#include <fcntl.h>
#include <unistd.h>

namespace Platform {

void FollowMounts(QObject* receiver, std::function<void()> changed) {
    const int mounts = ::open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
    if (mounts < 0) return;
    auto* notifier =
        new QSocketNotifier(mounts, QSocketNotifier::Exception, receiver);  // so the kernel tells of changes
    QObject::connect(notifier, &QObject::destroyed, [mounts] { ::close(mounts); });
    QObject::connect(notifier, &QSocketNotifier::activated, receiver, std::move(changed));
}

}  // namespace Platform
