#include "TavuSyncItemFactory.h"

#include "SyncQualities.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Http/QueryString.h>

namespace Tavu {

using namespace TavuNet;

namespace {

TavuSyncLocation MakeLocation(const SyncableContent& content) {
    const bool isDirectory = content.item->IsDirectory();
    return {.path = content.path,
            .source = SyncLocationSource::Library,
            .type = isDirectory ? SyncLocationType::Directory : SyncLocationType::Item,
            .uri = QStringLiteral("library://%1/%2/%3")
                       .arg(content.item->LibrarySectionUuid(),
                            isDirectory ? QStringLiteral("directory") : QStringLiteral("item"),
                            EscapeDataString(content.path))};
}

QString GetRootTitle(const TavuItem& item, const QString& title) {
    if (item.IsLibrarySection()) return title;
    const QString ofContainer = item.containerProperties.Get("librarySectionTitle");
    return ofContainer.isEmpty() ? item.Get("librarySectionTitle") : ofContainer;
}

}  // namespace

TavuSyncItem CreateSyncItemFromDefaults(const SyncableContent& content) {
    const auto& preferences = *Preferences::Current();
    TavuSyncItem item;
    item.title = content.title.trimmed();
    item.rootTitle = GetRootTitle(*content.item, item.title);
    item.metadataType = content.metadataType;
    item.serverId = content.item->ServerId();
    item.location = MakeLocation(content);
    ApplyDefaultSyncQualities(item.settings);
    item.settings.audioBoost = preferences.AudioBoost();
    item.settings.subtitleSize = preferences.SubtitleSize();
    return item;
}

}  // namespace Tavu
