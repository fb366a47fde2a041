#pragma once

#include "TavuDevice.h"

namespace TavuNet {

/// The first versions of the media server that have a feature.
namespace ServerKnowledge {
inline const QVersionNumber AudioOffsetVersion{0, 9, 14, 0};  ///< resumes music tracks where they stopped
inline const QVersionNumber StreamingDecisionVersion{0, 9, 17, 0};
}  // namespace ServerKnowledge

/// A media server.
class TavuServer : public TavuDevice {
public:
    using TavuDevice::TavuDevice;

    bool isHttpsRequired = false;

    /// This application's own one.
    bool IsSelf() const;
    /// A small server beside full ones.
    bool IsSecondary() const;
    /// Another account lets us use it.
    bool IsShared() const;
    /// Too old for us.
    bool IsObsolete() const;
    /// Of the full media server; false for any other product and while the version is not known.
    bool IsVersionOrGreater(const QVersionNumber& asked) const;
    ConnectionOwnership Ownership() const;
};

}  // namespace TavuNet
