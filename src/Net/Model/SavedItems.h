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
    QString connectionDeviceId;  ///< null when no server did
    DocumentSender sender = DocumentSender::Anybody;
    std::chrono::milliseconds timeout{};
    QString address;  ///< of the container

    void Members(Saved& saved);
};

struct TavuItemState {
    TavuSourceState source;
    QList<QueryStringBuilder::Pair> addressParameters;
    bool isDetailedItem = false;
    TavuItemType type = TavuItemType::None;
    QByteArray xml;  ///< in a container of its own

    void Members(Saved& saved);
};
TavuItemState ToState(const TavuItem& item);
/// Null when nobody knows the server any more, or when the item could not be saved.
std::shared_ptr<TavuItem> ToItem(const TavuItemState& state);

/// For lists, too: many items from one container take less room together.
struct TavuContainerState {
    TavuSourceState source;
    bool isArtificial = false;
    TavuItemType type = TavuItemType::None;
    QByteArray xml;

    void Members(Saved& saved);
};
TavuContainerState ToState(const TavuContainer& container);
/// Null in the same cases.
std::shared_ptr<TavuContainer> ToContainer(const TavuContainerState& state);

}  // namespace TavuNet
