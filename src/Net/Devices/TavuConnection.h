#pragma once

#include "UserToken.h"

#include <Async/Clock.h>

#include <QFlags>
#include <QUrl>

#include <atomic>
#include <memory>

namespace TavuNet {

class TavuContainer;
class TavuDevice;
struct TimelineData;

// The numbers are those of saved files.
enum class TavuConnectionType { Local = 0, Remote = 1, MyTavu = 2, Relay = 3 };  // MyTavu is the account service
enum class ConnectionOwnership { Unknown = 0, Owned = 1, Home = 2, Shared = 3 };
enum class ConnectionOrigin { Manual = 0, Discovered = 1, MyTavu = 2, MediaServer = 3 };
enum class ConnectionState { Untested = 0, Available = 1, Unavailable = 2, Unauthorized = 3 };

/// What a server says that it can do. `Unknown` and `LegacyUnknown` stand alone: nobody asked it yet.
enum class ConnectionCapability : quint32 {
    AudioTranscoder = 1,
    VideoTranscoder = 2,
    AllowMediaDeletion = 4,
    Multiuser = 8,
    Secondary = 16,  ///< a small server beside full ones, like this application's own
    IsSignedIntoMyTavu = 32,
    PhotoTranscoder = 128,
    SubtitlesTranscoder = 256,
    RemuxOnlyVideoTranscoder = 512,
    AllowCameraUpload = 1024,
    Hubs = 2048,
    Channels = 4096,
    StreamingDecision = 8192,
    MyTavu = 16384,
    PhotoAutoTag = 32768,
    Unknown = 1u << 26,
    LegacyUnknown = 1u << 31,
};
Q_DECLARE_FLAGS(ConnectionCapabilities, ConnectionCapability)
Q_DECLARE_OPERATORS_FOR_FLAGS(ConnectionCapabilities)

enum class TestForce { WhenWorthwhile, Always };

/// One way to reach a device, or a host without one. Main thread only; other threads get copies, which nobody changes.
class TavuConnection : public std::enable_shared_from_this<TavuConnection> {
public:
    /// "https://host" and "https://host/" are the same address, and the first form it is.
    explicit TavuConnection(QUrl address = {});

    /// To the account service; null when the installation names none.
    static std::shared_ptr<TavuConnection> FromMyTavu(const QString& accessToken);
    /// To its media node, which takes no token; null when the installation names none.
    static std::shared_ptr<TavuConnection> FromMyTavuNode();
    /// To an address that a stranger names for a device. One that the user knows would bring his tokens: it stays out.
    static std::shared_ptr<TavuConnection> FromDeviceId(const QUrl& address, const QString& deviceId,
                                                        const QString& accessToken);
    /// To the server from which a player plays; null when the player does not say enough.
    static std::shared_ptr<TavuConnection> FromTimeline(const TimelineData& timeline);

    TavuConnectionType type = TavuConnectionType::Local;
    QUrl address;
    UserToken accessToken;
    ConnectionOwnership ownership = ConnectionOwnership::Unknown;
    ConnectionOrigin origin = ConnectionOrigin::Manual;
    QString originMediaServerId;         ///< who told of it, for the origin MediaServer
    std::optional<qint64> typedInBy;     ///< who, from when he left; `InvalidUserId` is for everybody
    bool isNamedByOthers = false;        ///< in a document, a timeline or a command: a name may be a trap
    bool isNamedFromAfar = false;        ///< by one of them who is not at home himself
    qint64 discoverySequenceNumber = 0;  ///< the search that found it last
    std::optional<int> maxUploadBitrate;
    QString maxUploadBitrateReasonMessage;

    ConnectionState State() const { return state_; }
    /// How long it has been in this state; none when it never changed.
    std::optional<std::chrono::milliseconds> StateAge() const;
    /// What a test found, or that the device has gone. The device may choose another active connection, and it learns
    /// what `answer`, the server's, says of it.
    void SetConnectionState(ConnectionState state, const TavuContainer* answer = nullptr);

    /// A connection does not keep its device: whoever sends over it holds both. A connection without a device is one
    /// without a `DeviceId`, not one whose device has gone.
    std::shared_ptr<TavuDevice> Device() const { return device_.lock(); }
    const QString& DeviceId() const { return deviceId_; }
    void SetDevice(const std::shared_ptr<TavuDevice>& device);

    /// Those of its device.
    ConnectionCapabilities Capabilities() const;
    /// Players may be listed from this server.
    bool HasPlayers() const;
    /// Converts video, and does not merely pack it anew.
    bool HasFullVideoTranscoder() const;
    /// The account service's own copy of what was synchronised.
    bool IsCloudSync() const;

    /// The one that requests to its device take.
    bool IsActiveConnection() const;
    /// Of the relay to the primary server: whether it is in use.
    bool IsRelayConnectionActive() const;
    /// Whether this machine's network reaches far enough.
    bool HasConnectivity() const;

    using Container = std::shared_ptr<TavuContainer>;

    /// Whether a test may tell something new. `recentlySuccessful` is found out when it is not given.
    bool ShouldTestConnection(std::optional<bool> recentlySuccessful = {}) const;
    bool IsTesting() const { return test_.has_value(); }
    /// Asks the device whether it is there and is the one that it should be, and sets the state. Returns its answer, or
    /// null when it is not. Whoever comes while a test runs waits for that one. Fails only by cancellation.
    Async::Task<Container> TestConnectionAsync(TestForce force, std::stop_token token);
    /// The same, but for a connection that has just proved itself: over that one nothing is sent, whatever `force`.
    Async::Task<> TryTestConnectionAsync(TestForce force, std::stop_token token);
    /// False when the name of a secure direct host does not lead to the address in it: some routers refuse to tell
    /// names of local machines.
    Async::Task<bool> IsDnsAddressResolvedCorrectlyAsync();

    /// When a request last succeeded; a recent success spares a test. All copies know it, on any thread.
    std::optional<Async::Clock::Time> LastSuccessfulCommunication() const;
    /// Does not count before the server has said what it can do: that takes a test.
    void InformCommunicationSuccessful() const;
    void ForgetLastSuccessfulCommunication() const { *lastSuccess_ = never; }

    /// The same way, for a request with another token. Its device does not list it.
    std::shared_ptr<TavuConnection> Clone() const;

    /// For the log: "https://10.0.0.5:32400 - (Available)".
    QString ToString() const;

private:
    friend struct ConnectionTests;

    bool IsRecentlySuccessful() const;

    ConnectionState state_ = ConnectionState::Untested;
    std::optional<std::chrono::milliseconds> stateLastSet_;  ///< by the clock's `Uptime`
    std::optional<Async::Task<Container>> test_;             ///< while it runs
    std::weak_ptr<TavuDevice> device_;
    QString deviceId_;

    static constexpr auto never = Async::Clock::Time::min();
    std::shared_ptr<std::atomic<Async::Clock::Time>> lastSuccess_ =
        std::make_shared<std::atomic<Async::Clock::Time>>(never);
};

}  // namespace TavuNet
