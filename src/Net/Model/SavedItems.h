#pragma once

#include "TavuContainer.h"

#include <Net/Storage/Saved.h>

/// Items and containers as saved objects have them. They come back with all that the server had said and the user had
/// changed; the server itself stands there by its identifier, and the way to it is found anew.
///
/// `ToState` is for the thread of the item, what comes out for any.
namespace TavuNet {

/// Who sent it, and from where.
struct TavuSourceState {
    QString connectionDeviceId;  ///< null when no server did, or one that we know by its address alone
    DocumentSender sender = DocumentSender::Anybody;
    QString strangerAddress;  ///< of that one
    std::chrono::milliseconds timeout{};
    QString address;  ///< of the container

    bool operator==(const TavuSourceState&) const = default;
    void Members(Saved& saved);
};

struct TavuItemState {
    TavuSourceState source;
    QList<QueryStringBuilder::Pair> addressParameters;
    bool isDetailedItem = false;
    TavuItemType type = TavuItemType::None;
    QByteArray xml;  ///< in the container that it came in, perhaps with others of which the same holds

    bool operator==(const TavuItemState&) const = default;
    void Members(Saved& saved);
};
TavuItemState ToState(const TavuItem& item);
/// Null when nobody knows the server any more, or when the item could not be saved.
std::shared_ptr<TavuItem> ToItem(const TavuItemState& state);

/// Its items come back from their own servers and libraries, without those whose server nobody knows any more.
struct TavuContainerState {
    TavuSourceState source;
    bool isArtificial = false;
    bool isSynthetic = false;
    TavuItemType type = TavuItemType::None;
    QByteArray xml;  ///< without items
    QList<TavuItemState> items;

    bool operator==(const TavuContainerState&) const = default;
    void Members(Saved& saved);
};
TavuContainerState ToState(const TavuContainer& container);
/// Null in the same cases.
std::shared_ptr<TavuContainer> ToContainer(const TavuContainerState& state);

}  // namespace TavuNet
