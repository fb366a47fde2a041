#pragma once

#include "TavuHttpClient.h"

#include <Net/Devices/TavuServerManager.h>

#include <source_location>

namespace TavuNet {

class TavuAddressableObject;
class TavuContainer;
struct Sender;
struct TimelineData;

/// What a request may have beside its method and path.
struct RequestOptions {
    HeaderTable headers = {};
    /// Only a POST sends one.
    std::shared_ptr<QIODevice> body = {};

    struct Range {
        qint64 begin = 0;  ///< 0 asks for everything
        qint64 end = 0;    ///< behind the last byte
    };
    Range range = {};

    /// "gzip", "deflate" or "gzip, deflate": the body comes as the server packed it.
    QByteArray rawEncoding = {};
    /// Instead of the client's.
    std::optional<std::chrono::milliseconds> timeout = {};

    // As in `TavuHttpClient`.
    bool followRedirects = true;
    std::function<void(qint64 sent, qint64 size)> bodySent = {};
};

/// The request layer's handle on one server, player or service: a connection and a time limit. It is a value that never
/// changes, so any thread with an event loop may use it, and every request through it goes the same way.
///
/// A client has copies of its connection and device. Those who look for one ask `TavuServerManager::Published()`, which
/// works on any thread and is as new as the main thread's last `Publish`; a client made from a live device or
/// connection is for the main thread to make. What a request tells about a connection reaches the original, since all
/// copies share it. Whether plain http is allowed and whether the user still has to approve a connection is asked anew
/// each time.
class TavuClient {
public:
    static constexpr int DefaultPort = 32400;

    using Pointer = std::shared_ptr<const TavuClient>;
    using Milliseconds = std::chrono::milliseconds;

    explicit TavuClient(const std::shared_ptr<TavuConnection>& connection,
                        Milliseconds timeout = Timeouts::ClientDefault);

    // All of these return null when there is nobody to talk to.

    /// Over the active connection.
    static Pointer FromDevice(const std::shared_ptr<TavuDevice>& device,
                              Milliseconds timeout = Timeouts::ClientDefault);
    /// This application's own server, too, by the identifier of this installation.
    static Pointer FromServer(const QString& machineIdentifier, Milliseconds timeout = Timeouts::ClientDefault);
    /// The same, but a server that nobody has reached yet is tested first. Main thread only.
    static Async::Task<Pointer> FromServerAsync(QString machineIdentifier, Milliseconds timeout, std::stop_token token);
    static Pointer FromPlayer(const QString& machineIdentifier, Milliseconds timeout = Timeouts::ClientDefault);
    static Pointer FromSelf(Milliseconds timeout = Timeouts::ClientDefault);
    static Pointer FromPrimaryServer(Milliseconds timeout = Timeouts::ClientDefault);
    /// The primary server, unless it is a small one beside full ones: then the first full one that can be reached and
    /// belongs to the user or his home.
    static Pointer FromAnyPrimaryServer(Milliseconds timeout = Timeouts::ClientDefault);
    /// The account service, for who is signed in.
    static Pointer FromMyTavuAccessToken(Milliseconds timeout = Timeouts::MyTavuDefault);
    static Pointer FromMyTavuAccessToken(const QString& accessToken, Milliseconds timeout = Timeouts::MyTavuDefault);
    static Pointer FromMyTavuNode(Milliseconds timeout = Timeouts::ClientDefault);
    /// Whoever is at this address: a server that we know, the account service or a stranger. Fails for a mere path.
    static Pointer FromAbsoluteUrl(const QString& address, Milliseconds timeout = Timeouts::ClientDefault);
    /// The best client for an object that a server sent: that of the server which it names, as far as `RequestRules.h`
    /// allows it, else the one it came by.
    static Pointer FromItem(const TavuAddressableObject& object);
    /// The server from which a player plays.
    static Pointer FromTimeline(const TimelineData& timeline);

    /// For saved objects: `ConnectionDeviceId` is what a client leaves behind, and `Restore` finds the way to that
    /// device as it is now. Fails when nobody knows the device any more.
    QString ConnectionDeviceId() const;
    static Pointer Restore(const QString& connectionDeviceId, Milliseconds timeout);

    /// The same way with another token.
    Pointer WithAccessToken(const QString& accessToken) const;

    Milliseconds Timeout() const { return timeout_; }
    const TavuConnection& Connection() const { return *connection_; }
    const QUrl& Address() const { return connection_->address; }

    // What stands at the other end.
    bool IsMyTavu() const { return connection_->type == TavuConnectionType::MyTavu; }
    bool IsLocalServer() const { return connection_->type == TavuConnectionType::Local; }
    bool IsRemoteServer() const { return connection_->type == TavuConnectionType::Remote; }
    bool IsLocalOrOwnedServer() const {
        return IsLocalServer() || connection_->ownership == ConnectionOwnership::Owned;
    }
    bool IsHomeServer() const { return connection_->ownership == ConnectionOwnership::Home; }
    bool IsAvailable() const { return connection_->State() == ConnectionState::Available; }
    bool IsSecondaryServer() const;
    bool IsMultiuserServer() const;
    bool IsSelf() const;
    bool HasPlayers() const { return connection_->HasPlayers(); }
    /// Null without a device.
    const QString& DeviceId() const { return connection_->DeviceId(); }
    QString DeviceName() const { return device_ ? device_->name : QString(); }
    /// A copy; null without a device, or when it is a player.
    std::shared_ptr<const TavuServer> Server() const { return std::dynamic_pointer_cast<const TavuServer>(device_); }

    /// Whoever names an address to it. The account's lists have those of the user's servers.
    Sender AsSender() const;

    /// For the log.
    QString ToString() const;

    /// The address of `path`, which this server named, with the access token where the rules allow it. Empty when the
    /// server has no business there (`RequestRules.h`).
    QString MakeAbsoluteUrl(const QString& path) const;

    // Requests. They fail with a `TavuException` when no answer comes. Whoever gets a response judges its status.

    using Response = std::shared_ptr<TavuHttpResponse>;
    using Caller = std::source_location;

    Async::Task<Response> SendAsync(HttpVerb verb, QString path, RequestOptions options = {},
                                    std::stop_token token = {}, Caller caller = Caller::current()) const;
    Async::Task<Response> GetAsync(QString path, std::stop_token token = {}, Caller caller = Caller::current()) const {
        return SendAsync(HttpVerb::Get, path, {}, token, caller);
    }
    Async::Task<Response> PostAsync(QString path, std::shared_ptr<QIODevice> body = {}, std::stop_token token = {},
                                    Caller caller = Caller::current()) const {
        return SendAsync(HttpVerb::Post, path, {.body = body}, token, caller);
    }
    Async::Task<Response> PutAsync(QString path, std::stop_token token = {}, Caller caller = Caller::current()) const {
        return SendAsync(HttpVerb::Put, path, {}, token, caller);
    }
    Async::Task<Response> DeleteAsync(QString path, std::stop_token token = {},
                                      Caller caller = Caller::current()) const {
        return SendAsync(HttpVerb::Delete, path, {}, token, caller);
    }

    // Documents. These also fail when the status, the type or the content of the answer is wrong, and when it takes
    // longer than the time limit to arrive and to be read.

    using Container = std::shared_ptr<TavuContainer>;

    Async::Task<Container> DownloadContainerAsync(HttpVerb verb, QString path, RequestOptions options = {},
                                                  std::stop_token token = {}, Caller caller = Caller::current()) const;
    Async::Task<Container> GetContainerAsync(QString path, std::stop_token token = {},
                                             Caller caller = Caller::current()) const {
        return DownloadContainerAsync(HttpVerb::Get, path, {}, token, caller);
    }
    /// `size` items of a long list, from the one at `start` on. The answer tells how many there are ("totalSize").
    Async::Task<Container> GetContainerAsync(QString path, int start, int size, std::stop_token token = {},
                                             Caller caller = Caller::current()) const;
    Async::Task<Container> PostContainerAsync(QString path, std::shared_ptr<QIODevice> body = {},
                                              std::stop_token token = {}, Caller caller = Caller::current()) const {
        return DownloadContainerAsync(HttpVerb::Post, path, {.body = body}, token, caller);
    }
    Async::Task<Container> PutAndGetContainerAsync(QString path, std::stop_token token = {},
                                                   Caller caller = Caller::current()) const {
        return DownloadContainerAsync(HttpVerb::Put, path, {}, token, caller);
    }
    Async::Task<Container> DeleteAsyncAndGetContainerAsync(QString path, std::stop_token token = {},
                                                           Caller caller = Caller::current()) const {
        return DownloadContainerAsync(HttpVerb::Delete, path, {}, token, caller);
    }
    /// For a container that the server cannot make alone: fetches `postUrl`, an address somewhere else, and hands the
    /// answer on to the server. Without a `postUrl` it is a simple GET.
    Async::Task<Container> DownloadIndirectContainerAsync(QString path, QString postUrl, std::stop_token token = {},
                                                          Caller caller = Caller::current()) const;

private:
    TavuClient(std::shared_ptr<const TavuConnection> connection, std::shared_ptr<const TavuDevice> device,
               Milliseconds timeout);
    /// For a connection that nobody changes any more; null for null.
    static Pointer FromUnchanged(const std::shared_ptr<const TavuConnection>& connection, Milliseconds timeout);
    /// That of the server which the object names, whoever says so.
    static Pointer FromNamesIn(const TavuAddressableObject& object, const Pointer& current);
    /// A full server of the user or his home on this network. It has what the account service's media node has.
    static Pointer FromServerNearby();

    QString Complete(const QString& path) const;

    std::shared_ptr<const TavuConnection> connection_;
    std::shared_ptr<const TavuDevice> device_;  ///< that of the connection; null without one
    Milliseconds timeout_;
};

}  // namespace TavuNet
