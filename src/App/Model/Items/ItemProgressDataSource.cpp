#include "ItemProgressDataSource.h"

#include "FriendlyTexts.h"

#include <Net/Model/ItemQueries.h>

#include <algorithm>

namespace Tavu {

using namespace std::chrono;
using namespace TavuNet;

namespace {

milliseconds OffsetOf(const TavuItem& item) { return GetActualViewOffset(item).value_or(0ms); }

}  // namespace

QString ItemProgressDataSource::Duration() const {
    const auto duration = item_->Duration();
    return duration > 0ms ? ToRuntimeString(duration) : QString();
}

QString ItemProgressDataSource::FriendlyDuration() const {
    const auto duration = item_->Duration();
    return duration > 0ms ? ToFriendlyRuntimeString(duration) : QString();
}

int ItemProgressDataSource::TimeRemaining() const {
    return int(duration_cast<minutes>(std::max(0ms, item_->Duration() - OffsetOf(*item_))).count());
}

double ItemProgressDataSource::ProgressRatio() const {
    const auto duration = item_->Duration();
    if (duration <= 0ms) return 0;
    return std::clamp(double(OffsetOf(*item_).count()) / double(duration.count()), 0.0, 1.0);
}

bool ItemProgressDataSource::IsProgressVisible() const { return OffsetOf(*item_) != 0ms; }

bool ItemProgressDataSource::UnwatchedFlagVisibility() const {
    return item_->IsVideoItem() && GetItemWatchedStatus(*item_) == ItemWatchedStatus::Unwatched;
}

}  // namespace Tavu
