#pragma once

#include "TavuDevice.h"

namespace TavuNet {

class PropertyContainer;

/// The first versions of the media server that have a feature.
namespace ServerKnowledge {
inline const QVersionNumber AudioOffsetVersion{0, 9, 14, 0};  ///< resumes music tracks where they stopped
inline const QVersionNumber StreamingDecisionVersion{0, 9, 17, 0};
}  // namespace ServerKnowledge

/// A media server.
class TavuServer : public TavuDevice {
public:
    using TavuDevice::TavuDevice;

    /// This application's own one; null while it does not listen.
    static std::shared_ptr<TavuServer> FromSelf();
    /// The one that an object of another server names as its home, with the ways there. It is not added to those that
    /// are known. A server of the user without a token of its own gets `accountToken`. Null when the object names none.
    static std::shared_ptr<TavuServer> FromAttributes(const PropertyContainer& object, const QString& accountToken);

    bool isHttpsRequired = false;

    /// This application's own one.
    bool IsSelf() const;
    /// A small server beside full ones.
    bool IsSecondary() const;
    /// Another account lets us use it.
    bool IsShared() const;
    bool IsObsolete() const override;
    /// Of the full media server; false for any other product and while the version is not known.
    bool IsVersionOrGreater(const QVersionNumber& asked) const;
    ConnectionOwnership Ownership() const;

    std::shared_ptr<TavuDevice> Copy() const override { return CopyOf(*this); }

protected:
    void OnConnectionTestedAvailable(const TavuContainer& answer) override;
};

}  // namespace TavuNet
