#pragma once

#include "TavuContainer.h"

#include <Net/Storage/Saved.h>

/// Items and containers in the form in which they are saved. They are restored with everything that the server sent and
/// the user changed. Only the identifier of the server is saved, and its present connection is used afterwards.
///
/// Call `ToState` on the thread of the item; the result can be used on any thread.
namespace TavuNet {

/// The sender of a container or item, and the address of the container.
struct TavuSourceState {
    QString connectionDeviceId;  ///< null when no server sent it, or one of which we only know the address
    DocumentSender sender = DocumentSender::Anybody;
    QString strangerAddress;  ///< the address of such a server
    std::chrono::milliseconds timeout{};
    QString address;  ///< the address of the container

    bool operator==(const TavuSourceState&) const = default;
    void Members(Saved& saved);
};

struct TavuItemState {
    TavuSourceState source;
    QList<QueryStringBuilder::Pair> addressParameters;
    bool isDetailedItem = false;
    TavuItemType type = TavuItemType::None;
    QByteArray xml;  ///< a container with the item, and with adjacent items for which all of this is the same

    bool operator==(const TavuItemState&) const = default;
    void Members(Saved& saved);
};
TavuItemState ToState(const TavuItem& item);
/// Null when the server is no longer known, or when the item could not be saved.
std::shared_ptr<TavuItem> ToItem(const TavuItemState& state);

/// Restored items belong to their own servers and libraries. Items whose server is no longer known are left out.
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
