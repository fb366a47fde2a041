#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

/// It was found in the network, but only plain http leads there, and the user has not allowed that.
bool IsClosedByUser(const TavuNet::TavuServer& server);

/// A server to choose, with what people need to know of the way to it. Main thread only.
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

public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    explicit TavuServerViewModel(Server server) : server_(std::move(server)) {}

    const Server& Shown() const { return server_; }
    void Update(Server server);

    const QString& Id() const { return server_->id; }
    QString Name() const;
    QString Subtitle() const;
    /// Of the device itself: another machine, or this one.
    QString Glyph() const;
    bool IsAvailable() const { return server_->IsAvailable(); }
    bool IsSecured() const;
    /// By what is known, it leads somewhere.
    bool IsSelectable() const;
    /// Something about it needs attention.
    bool IsWarningGlyphVisible() const;
    bool IsClosedByUser() const { return Tavu::IsClosedByUser(*server_); }

private:
    /// Why it cannot be used, though it may be there.
    QString UnavailabilityReason() const;
    QString ConnectionStateDescription() const;

    Server server_;
};

/// The servers to choose from, as the server manager comes to know them. `propertiesChanged` comes after every change
/// of the list, or of one of them.
class TavuServerViewModelManager : public BindableBase {
public:
    using Servers = ObservableCollection<TavuServerViewModel>;

    explicit TavuServerViewModelManager(TavuNet::TavuServerManager& manager);

    const std::shared_ptr<Servers>& KnownServerViewModels() const { return servers_; }
    /// Null for one that nobody can choose.
    TavuServerViewModel* Find(const QString& id) const;

    /// Puts them in their order, for the moment before people look at them. After that each keeps its place, so that
    /// nobody presses the wrong one.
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
