#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Net/Devices/AwaitedServer.h>
#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

/// Whether the server is running, but can only be reached by plain HTTP, which the user has not allowed.
bool IsClosedByUser(const TavuNet::TavuServer& server);

/// A server in the list to choose from, with how it can be reached. Main thread only.
class TavuServerViewModel : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString id READ Id CONSTANT)
    Q_PROPERTY(QString name READ Name NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSecured READ IsSecured NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSelectable READ IsSelectable NOTIFY propertiesChanged)
    Q_PROPERTY(bool isWarningGlyphVisible READ IsWarningGlyphVisible NOTIFY propertiesChanged)
    Q_PROPERTY(QString security READ Security NOTIFY propertiesChanged)
    Q_PROPERTY(QString unavailabilityReason READ UnavailabilityReason NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasRefused READ HasRefused NOTIFY propertiesChanged)

public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    explicit TavuServerViewModel(Server server) : server_(std::move(server)) {}

    const Server& Shown() const { return server_; }
    void Update(Server server);

    const QString& Id() const { return server_->id; }
    QString Name() const;
    QString Subtitle() const;
    /// The symbol of the device: another machine, or this one.
    QString Glyph() const;
    bool IsAvailable() const { return server_->IsAvailable(); }
    bool IsSecured() const;
    /// Whether the server can be used, as far as we know.
    bool IsSelectable() const;
    /// Whether the server or its connection needs attention.
    bool IsWarningGlyphVisible() const;
    /// What the lock or the warning beside the name means, for screen readers; empty where there is neither.
    QString Security() const;
    bool IsClosedByUser() const { return Tavu::IsClosedByUser(*server_); }
    /// Why the server cannot be used even where it can be reached; empty when it can.
    QString UnavailabilityReason() const;
    /// Whether the server does not let the present user in. Then allowing plain HTTP does not help. This device refuses
    /// nobody: `UnavailabilityReason` says why it has nothing to show.
    bool HasRefused() const { return !server_->IsSelf() && TavuNet::HasRefused(*server_); }

private:
    QString ConnectionStateDescription() const;

    Server server_;
};

/// The servers to choose from, as the server manager finds them. `propertiesChanged` is emitted after every change of
/// the list, or of a server in it.
class TavuServerViewModelManager : public BindableBase {
public:
    using Servers = ObservableCollection<TavuServerViewModel>;

    explicit TavuServerViewModelManager(TavuNet::TavuServerManager& manager);

    const std::shared_ptr<Servers>& KnownServerViewModels() const { return servers_; }
    /// Null for a server that is not in the list.
    TavuServerViewModel* Find(const QString& id) const;

    /// Sorts the servers, just before the list is shown. After that each server keeps its place, so that nobody clicks
    /// the wrong one.
    void Arrange() { RefreshServersList(Places::New); }

private:
    using Server = TavuServerViewModel::Server;
    enum class Places { New, Kept };

    void RefreshServersList(Places places);
    QList<Server> KeepPlaces(const QList<Server>& servers) const;

    TavuNet::TavuServerManager& manager_;
    const std::shared_ptr<Servers> servers_ = Async::Make<Servers>();
};

}  // namespace Tavu
