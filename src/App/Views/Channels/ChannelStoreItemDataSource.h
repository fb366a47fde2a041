#pragma once

#include <App/Model/Items/TavuItemDataSource.h>
#include <App/Model/Lists/ItemRows.h>
#include <Async/Scope.h>

namespace Tavu {

class PageBase;

/// The tile of a channel that a store offers. Main thread only.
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

/// Asks over `page` what to do with the channel, and leads there when the user wants that.
void OpenChannel(PageBase& page, ChannelStoreItemDataSource& tile);

/// The channels of `container` in its order.
void Show(ChannelStoreItems& tiles, const TavuNet::TavuContainer& container);
/// As long as `scope` lives, the tiles say what is installed, whoever does that.
void FollowInstallations(Async::Scope& scope, std::function<std::vector<ChannelStoreItems*>()> lists);

}  // namespace Tavu
