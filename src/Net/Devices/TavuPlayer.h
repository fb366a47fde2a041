#pragma once

#include "TavuDevice.h"

namespace TavuNet {

/// The parts of the remote-control protocol that a player supports.
enum class PlayerProtocolCapability {
    Application = 1,
    Navigation = 2,
    Timeline = 4,
    Playback = 8,
    Mirror = 16,
    PlayQueues = 32,
};
Q_DECLARE_FLAGS(PlayerProtocolCapabilities, PlayerProtocolCapability)
Q_DECLARE_OPERATORS_FOR_FLAGS(PlayerProtocolCapabilities)

/// A device that plays media under remote control. It never gets an access token.
class TavuPlayer : public TavuDevice {
public:
    static inline const QVersionNumber MinimumProtocolVersion{1};

    using TavuDevice::TavuDevice;

    QString contentType;
    QString protocol;
    QVersionNumber protocolVersion;  ///< null while it is not known
    PlayerProtocolCapabilities playerCapabilities;

    bool IsObsolete() const override { return !protocolVersion.isNull() && protocolVersion < MinimumProtocolVersion; }

    std::shared_ptr<TavuDevice> Copy() const override { return CopyOf(*this); }

protected:
    void OnConnectionTestedAvailable(const TavuContainer& answer) override;
};

}  // namespace TavuNet
