#pragma once

#include "NetworkBehavior.h"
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

// The numbers are stored in files.
enum class TavuConnectionType { Local = 0, Remote = 1, MyTavu = 2, Relay = 3 };  // MyTavu is the account service
enum class ConnectionOwnership { Unknown = 0, Owned = 1, Home = 2, Shared = 3 };
enum class ConnectionOrigin { Manual = 0, Discovered = 1, MyTavu = 2, MediaServer = 3 };
enum class ConnectionState { Untested = 0, Available = 1, Unavailable = 2, Unauthorized = 3 };

/// What a server says that it can do. `Unknown` and `LegacyUnknown` stand alone: the server has not been asked yet.
enum class ConnectionCapability : quint32 {
    AudioTranscoder = 1,
    VideoTranscoder = 2,
    AllowMediaDeletion = 4,
    Multiuser = 8,
    Secondary = 16,  ///< a secondary server beside full ones, like this application's own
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

/// What was wrong when somebody answered a test, but not as the device would.
enum class WrongAnswer {
    None,
    Insecure,       ///< no valid certificate, only plain http is spoken there, or the router hides the secure name
    NotEncrypting,  ///< hung up when asked for an encrypted connection, as `NoEncryptionException`
    Refused         ///< does not let the present user in
};

/// One address of a device, or of a host without one. Main thread only; other threads get copies, which nobody changes.
class TavuConnection : public std::enable_shared_from_this<TavuConnection> {
public:
    /// "https://host/" becomes "https://host", so that equal addresses compare equal.
    explicit TavuConnection(QUrl address = {});

    /// A connection to the account service; null when the installation names none.
    static std::shared_ptr<TavuConnection> FromMyTavu(const QString& accessToken);
    /// A connection to the service's media node, which takes no token; null when the installation names none.
    static std::shared_ptr<TavuConnection> FromMyTavuNode();
    /// A connection to an address that a stranger names for a device. A device that is known already is not attached to
    /// it, since that would send the user's tokens there.
    static std::shared_ptr<TavuConnection> FromDeviceId(const QUrl& address, const QString& deviceId,
                                                        const QString& accessToken);
    /// A connection to the server from which a player plays; null when the timeline does not name it completely.
    static std::shared_ptr<TavuConnection> FromTimeline(const TimelineData& timeline);

    TavuConnectionType type = TavuConnectionType::Local;
    QUrl address;
    UserToken accessToken;
    ConnectionOwnership ownership = ConnectionOwnership::Unknown;
    ConnectionOrigin origin = ConnectionOrigin::Manual;
    QString originMediaServerId;      ///< the server that listed it, for the origin MediaServer
    std::optional<qint64> typedInBy;  ///< who entered it, once that user has left; `InvalidUserId` stands for everybody
    bool isNamedByOthers = false;     ///< named by a document, a timeline or a command, so the address may be a trap
    bool isNamedFromAfar = false;     ///< and the sender of that is not in the local network
    qint64 discoverySequenceNumber = 0;  ///< the search that found it last
    std::optional<int> maxUploadBitrate;
    QString maxUploadBitrateReasonMessage;

    ConnectionState State() const { return state_; }
    /// How long it has been in this state; none when the state has never changed.
    std::optional<std::chrono::milliseconds> StateAge() const;
    /// Stores the result of a test, or that the device has gone. The device may choose another active connection, and
    /// updates its properties from `answer`, which is the server's. What only a test can find out, `wrongAnswer`, stays
    /// until the next one or until the device answers.
    void SetConnectionState(ConnectionState state, const TavuContainer* answer = nullptr,
                            std::optional<TavuNet::WrongAnswer> wrongAnswer = {});
    /// In the last test.
    TavuNet::WrongAnswer WrongAnswer() const { return wrongAnswer_; }

    /// A connection does not own its device, so code that sends requests over it holds both. When the device has gone,
    /// `DeviceId` remains; a connection that never had a device has an empty one.
    std::shared_ptr<TavuDevice> Device() const { return device_.lock(); }
    const QString& DeviceId() const { return deviceId_; }
    void SetDevice(const std::shared_ptr<TavuDevice>& device);

    /// The capabilities of its device.
    ConnectionCapabilities Capabilities() const;
    /// This server may list players.
    bool HasPlayers() const;
    /// Converts video, and does not only remux it.
    bool HasFullVideoTranscoder() const;
    /// The account service's own copy of synchronised media.
    bool IsCloudSync() const;

    /// Whether requests to its device use this connection.
    bool IsActiveConnection() const;
    /// For the relay to the primary server: whether it is in use.
    bool IsRelayConnectionActive() const;
    /// Whether this machine's network can reach the address.
    bool HasConnectivity() const;

    using Container = std::shared_ptr<TavuContainer>;

    /// Whether a test may find something new. `recentlySuccessful` is determined here when it is not given.
    bool ShouldTestConnection(std::optional<bool> recentlySuccessful = {}) const;
    bool IsTesting() const { return test_.has_value(); }
    /// Tests whether the device answers and is the right one, and sets the state. Returns the device's answer, or null
    /// when the test fails. A call during a test waits for that one. Fails only by cancellation.
    Async::Task<Container> TestConnectionAsync(TestForce force, std::stop_token token);
    /// The same, but sends nothing over a connection that has just been used successfully, whatever `force`.
    Async::Task<> TryTestConnectionAsync(TestForce force, std::stop_token token);
    /// Whether the device has answered at this address with its own identifier since this start and in the present
    /// network; in another one, a stranger's device may have the address. Shared by all copies, on any thread.
    bool IsIdentified() const;
    /// Whether another device has answered there instead. Requests then fail, until this one answers a question of
    /// `IdentifyAsync` again.
    bool IsOfAnotherDevice() const;
    void SetIdentified(bool isIdentified);
    /// Whether it answered only moments ago. An address can change its owner at any time, so each request over plain
    /// http after that asks again.
    bool IsJustIdentified() const;
    /// Asks without a token who is there, and returns whether it is this device. Fails when nobody answers, or when the
    /// answer is refused. A call during another one waits for that one. Main thread only, but for any copy.
    Async::Task<bool> IdentifyAsync(std::stop_token token);
    /// Whether such a question is on its way. Main thread only.
    bool IsBeingIdentified() const { return identification_->question.has_value(); }
    /// False when the name of a secure direct host cannot be resolved: some routers filter the names of local machines.
    Async::Task<bool> IsDnsAddressResolvedCorrectlyAsync();

    /// When a request last succeeded; a recent success makes a test unnecessary. Shared by all copies, on any thread.
    std::optional<Async::Clock::Time> LastSuccessfulCommunication() const;
    /// Does nothing before the server's capabilities are known: those take a test.
    void InformCommunicationSuccessful() const;
    void ForgetLastSuccessfulCommunication() const { *lastSuccess_ = never; }

    /// A connection to the same address for a request with another token. Its device does not list it.
    std::shared_ptr<TavuConnection> Clone() const;

    /// For the log: "https://10.0.0.5:32400 - (Available)".
    QString ToString() const;

private:
    friend struct ConnectionTests;

    /// Not copied: the client that a test uses has a copy of the connection, and the test's answer has that client, so
    /// all of them would keep each other alive.
    struct RunningTest : std::optional<Async::Task<Container>> {
        using std::optional<Async::Task<Container>>::operator=;
        RunningTest() = default;
        RunningTest(const RunningTest&) : std::optional<Async::Task<Container>>() {}
    };

    static constexpr auto never = Async::Clock::Time::min();

    struct Identification {
        std::atomic<std::size_t> network = 0;          ///< the number of the network in which the device was there
        std::atomic<std::size_t> foreign = 0;          ///< the same, but another device was there
        std::atomic<Async::Clock::Time> time = never;  ///< when to ask again
        std::optional<Async::Task<bool>> question;     ///< while it is being asked
        bool isRefused = false;                        ///< whoever is there tells nobody who he is; main thread only
    };

    bool IsRecentlySuccessful() const;

    ConnectionState state_ = ConnectionState::Untested;
    TavuNet::WrongAnswer wrongAnswer_ = {};
    std::optional<std::chrono::milliseconds> stateLastSet_;  ///< by the clock's `Uptime`
    RunningTest test_;
    std::weak_ptr<TavuDevice> device_;
    QString deviceId_;

    std::shared_ptr<std::atomic<Async::Clock::Time>> lastSuccess_ =
        std::make_shared<std::atomic<Async::Clock::Time>>(never);
    std::shared_ptr<Identification> identification_ = std::make_shared<Identification>();
};

}  // namespace TavuNet
