#pragma once

#include <App/Model/Items/TavuItemDataSource.h>
#include <App/Model/Lists/ItemRows.h>
#include <Async/Scope.h>

namespace Tavu {

class PageBase;

/// The tile of a channel in the channel store. Main thread only.
class ChannelStoreItemDataSource : public TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(bool installed READ IsInstalled NOTIFY propertiesChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    QString Title() const { return Item()->Get("name"); }
    QString Image() const;
    bool IsInstalled() const { return Item()->GetBoolean("installed"); }
    void SetInstalled(bool isInstalled);
};

using ChannelStoreItems = ObservableCollection<ChannelStoreItemDataSource>;

/// Shows the `ChannelPopup`, and opens the channel if the user chooses that.
void OpenChannel(PageBase& page, ChannelStoreItemDataSource& tile);

/// Fills `tiles` with the channels of `container`, in the same order.
void Show(ChannelStoreItems& tiles, const TavuNet::TavuContainer& container);
/// While `scope` lives, updates the tiles when a channel is installed or uninstalled anywhere in the program.
void FollowInstallations(Async::Scope& scope, std::function<std::vector<ChannelStoreItems*>()> lists);

}  // namespace Tavu
