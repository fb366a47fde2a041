#include "ItemProgressDataSource.h"

#include <Net/Model/ItemQueries.h>

#include <algorithm>

namespace Tavu {

using namespace std::chrono;
using namespace TavuNet;

namespace {

milliseconds OffsetOf(const TavuItem& item) { return GetActualViewOffset(item).value_or(0ms); }

}  // namespace

QString ItemProgressDataSource::Duration() const { return {}; }

QString ItemProgressDataSource::FriendlyDuration() const { return {}; }

int ItemProgressDataSource::TimeRemaining() const {
    return int(duration_cast<minutes>(item_->Duration() - OffsetOf(*item_)).count());
}

double ItemProgressDataSource::ProgressRatio() const {
    const auto duration = item_->Duration();
    if (duration <= 0ms) return 0;
    return std::clamp(double(OffsetOf(*item_).count()) / double(duration.count()), 0.0, 1.0);
}

bool ItemProgressDataSource::IsProgressVisible() const { return OffsetOf(*item_) != 0ms; }

bool ItemProgressDataSource::UnwatchedFlagVisibility() const {
    return GetItemWatchedStatus(*item_) == ItemWatchedStatus::Unwatched;
}

}  // namespace Tavu
