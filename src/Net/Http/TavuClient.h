#pragma once

#include "TavuHttpClient.h"

#include <Net/Devices/TavuServerManager.h>

#include <source_location>

namespace TavuNet {

class TavuAddressableObject;
class TavuContainer;
struct Referrer;
struct TimelineData;

/// The options of a request besides its method and path.
struct RequestOptions {
    HeaderTable headers = {};
    /// Sent with a POST request only.
    std::shared_ptr<QIODevice> body = {};

    struct Range {
        qint64 begin = 0;  ///< 0 asks for everything
        qint64 end = 0;    ///< one past the last byte
    };
    Range range = {};

    /// "gzip", "deflate" or "gzip, deflate": asks for this encoding and leaves the body compressed.
    QByteArray rawEncoding = {};
    /// Replaces the client's time limit.
    std::optional<std::chrono::milliseconds> timeout = {};

    // As in `TavuHttpClient`.
    bool followRedirects = true;
    std::function<void(qint64 sent, qint64 size)> bodySent = {};
};

/// The request layer's handle on one server, player or service: a connection and a time limit. It is a value that never
/// changes, so any thread with an event loop may use it, and all its requests use the same connection.
///
/// A client has copies of its connection and device. The functions below that look for a device ask
/// `TavuServerManager::Published()`, which works on any thread and is as recent as the main thread's last `Publish`.
/// Only the main thread may make a client from a live device or connection. Whether a request succeeded is noted at the
/// original connection, too, since all copies share that state. Each request checks again whether plain http is allowed
/// and whether the user still has to approve the connection.
class TavuClient {
public:
    static constexpr int DefaultPort = 32400;

    using Pointer = std::shared_ptr<const TavuClient>;
    using Milliseconds = std::chrono::milliseconds;

    explicit TavuClient(const std::shared_ptr<TavuConnection>& connection,
                        Milliseconds timeout = Timeouts::ClientDefault);

    // All of these return null when the device is unknown or has no connection.

    /// Uses the active connection.
    static Pointer FromDevice(const std::shared_ptr<TavuDevice>& device,
                              Milliseconds timeout = Timeouts::ClientDefault);
    /// Also finds this application's own server, by the identifier of this installation.
    static Pointer FromServer(const QString& machineIdentifier, Milliseconds timeout = Timeouts::ClientDefault);
    /// The same, but tests the connections of a server first if none has been tested yet. Main thread only.
    static Async::Task<Pointer> FromServerAsync(QString machineIdentifier, Milliseconds timeout, std::stop_token token);
    static Pointer FromPlayer(const QString& machineIdentifier, Milliseconds timeout = Timeouts::ClientDefault);
    static Pointer FromSelf(Milliseconds timeout = Timeouts::ClientDefault);
    static Pointer FromPrimaryServer(Milliseconds timeout = Timeouts::ClientDefault);
    /// The primary server. If that is a secondary server, the first other one that is available and belongs to the user
    /// or the home.
    static Pointer FromAnyPrimaryServer(Milliseconds timeout = Timeouts::ClientDefault);
    /// The account service, with the token of the user who is signed in.
    static Pointer FromMyTavuAccessToken(Milliseconds timeout = Timeouts::MyTavuDefault);
    static Pointer FromMyTavuAccessToken(const QString& accessToken, Milliseconds timeout = Timeouts::MyTavuDefault);
    static Pointer FromMyTavuNode(Milliseconds timeout = Timeouts::ClientDefault);
    /// A client for any complete address: of a known server, the account service or a stranger. Fails for a mere path.
    static Pointer FromAbsoluteUrl(const QString& address, Milliseconds timeout = Timeouts::ClientDefault);
    /// The best client for an object that a server sent: one for the server that the object names, if `RequestRules.h`
    /// allows it, otherwise the client that fetched the object.
    static Pointer FromItem(const TavuAddressableObject& object);
    /// The server from which a player plays.
    static Pointer FromTimeline(const TimelineData& timeline);

    /// For saved objects: `ConnectionDeviceId` is saved in place of the client, and `Restore` makes a client with the
    /// present connection of that device. `Restore` fails when the device is no longer known.
    QString ConnectionDeviceId() const;
    static Pointer Restore(const QString& connectionDeviceId, Milliseconds timeout);

    /// The same connection with another access token.
    Pointer WithAccessToken(const QString& accessToken) const;

    Milliseconds Timeout() const { return timeout_; }
    const TavuConnection& Connection() const { return *connection_; }
    const QUrl& Address() const { return connection_->address; }

    // What the connection leads to.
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
    /// Null without a device.
    const QString& DeviceId() const { return connection_->DeviceId(); }
    QString DeviceName() const { return device_ ? device_->name : QString(); }
    /// A copy; null without a device, or when it is a player.
    std::shared_ptr<const TavuServer> Server() const { return std::dynamic_pointer_cast<const TavuServer>(device_); }

    /// This server as the one that names the addresses in its documents. The account service is trusted, since its
    /// lists contain the addresses of the user's servers.
    Referrer AsReferrer() const;

    /// For the log.
    QString ToString() const;

    /// The address of `path`, which this server named, with the access token where the rules allow it. Empty when the
    /// server may not name that address (`RequestRules.h`).
    QString MakeAbsoluteUrl(const QString& path) const;

    /// Over plain http a server gets the token only after it has proved who it is. Waits for that where it is
    /// necessary, and fails when nobody answers, or another device. Requests do this by themselves; others do it before
    /// `MakeAbsoluteUrl`.
    Async::Task<> IdentifyServerAsync(std::stop_token token) const;

    // Requests. They fail with a `TavuException` when no answer comes. The caller has to check the status of the
    // response.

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

    // Requests for documents. They also fail when the status, the type or the content of the answer is wrong, and when
    // it takes longer than the time limit to arrive and to be parsed.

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
    /// For a connection that no longer changes; null for null.
    static Pointer FromUnchanged(const std::shared_ptr<const TavuConnection>& connection, Milliseconds timeout);
    /// A client for the server that the object names, without checking whether its sender may name that server.
    static Pointer FromNamesIn(const TavuAddressableObject& object, const Pointer& current);
    /// A server in this network that is no secondary server and not shared. It offers the same as the account service's
    /// media node.
    static Pointer FromServerNearby();

    QString Complete(const QString& path) const;

    std::shared_ptr<const TavuConnection> connection_;
    std::shared_ptr<const TavuDevice> device_;  ///< the device of the connection; null without one
    Milliseconds timeout_;
};

}  // namespace TavuNet
