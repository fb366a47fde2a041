#include "SyncTransfer.h"

#include <Net/Model/TavuItem.h>
#include <Net/Tools/Text.h>

namespace Tavu {

using namespace TavuNet;

namespace {

std::optional<qint64> GetFirst(const TavuMedia& media, std::string_view name) {
    for (const auto& part : media.Parts())
        if (const auto id = part->Get<std::optional<qint64>>(name)) return id;
    return std::nullopt;
}

}  // namespace

std::optional<qint64> GetSyncItemId(const TavuMedia& media) { return GetFirst(media, "syncItemId"); }
std::optional<qint64> GetSyncId(const TavuMedia& media) { return GetFirst(media, "syncId"); }

QString GetUniqueIdentifierForSyncItem(const TavuMedia& media) {
    const auto item = media.Parent();
    const QString own = item ? item->GetFirstOf({"ratingKey", "url", "id", "key"}) : QString();
    if (!own.isEmpty() || media.Parts().empty()) return own;
    const QString ofPart = media.Parts().front()->GetFirstOf({"id", "key"});
    return ofPart.isEmpty() ? QString() : ToSha1(ofPart);
}

SyncTransferOutcome AccumulateOutcome(SyncTransferOutcome current, SyncTransferOutcome next) {
    using enum SyncTransferOutcome;
    if (IsLocalError(current)) return current;
    if (current == Cancelled) return IsLocalError(next) ? next : Cancelled;
    return current == Success && next == AlreadyTransferred ? Success : next;
}

}  // namespace Tavu
