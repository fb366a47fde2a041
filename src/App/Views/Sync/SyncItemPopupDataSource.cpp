#include "SyncItemPopupDataSource.h"

#include <Foundation/Texts/DisplayTexts.h>

namespace Tavu {

using namespace TavuNet;

SyncItemPopupDataSource::SyncItemPopupDataSource(TavuSyncItem item)
    : item_(std::move(item)),
      limit_(SyncItemLimit::FromSyncItem(item_)),
      hasTimeLimit_(IsEdit() && IsLimitingEnabled() && limit_.type != SyncItemLimitType::ByNumberOfItems),
      qualities_(GetSyncQualities(item_)) {
    ApplyLimit(IsLimitingEnabled());
    SetQuality(FindSyncQuality(qualities_, item_));
}

bool SyncItemPopupDataSource::IsUnwatchedVisible() const {
    return IsLimitVisible() && item_.location->source == SyncLocationSource::Library && IsVideo(item_.metadataType);
}

// The limit.

void SyncItemPopupDataSource::ApplyLimit(bool isEnabled) {
    item_.SetLimit(isEnabled ? std::optional(limit_) : std::nullopt);
    emit formChanged();
}

void SyncItemPopupDataSource::SetLimitingEnabled(bool isEnabled) {
    if (isEnabled != IsLimitingEnabled()) ApplyLimit(isEnabled);
}

void SyncItemPopupDataSource::SetLimitCount(int count) {
    limit_.count = count;
    ApplyLimit(IsLimitingEnabled());
}

QStringList SyncItemPopupDataSource::LimitTypes() const {
    constexpr int many = 2;
    const QStringList types{ToUnitString(item_.metadataType, many)};
    return hasTimeLimit_ ? types + QStringList{tr("Minutes"), tr("Hours")} : types;
}

QString SyncItemPopupDataSource::LimitUnit() const { return ToUnitString(item_.metadataType, limit_.count); }

void SyncItemPopupDataSource::SetLimitType(int place) {
    limit_.type = SyncItemLimitType(place);
    ApplyLimit(IsLimitingEnabled());
}

// The quality.

void SyncItemPopupDataSource::SetQuality(int place) {
    if (place < 0 || place == quality_) return;
    quality_ = place;
    Apply(qualities_[std::size_t(place)].value, item_.settings);
    emit formChanged();
}

void SyncItemPopupDataSource::UpdateSyncDefaultPreferences() const {
    if (quality_ >= 0) SetDefaultSyncQuality(qualities_[std::size_t(quality_)].value);
}

}  // namespace Tavu
