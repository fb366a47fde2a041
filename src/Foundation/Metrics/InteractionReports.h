#pragma once

#include "TavuMetricsUserInteractionMode.h"

#include <Net/Metrics/MetricsRecord.h>
#include <Net/Model/ItemTypes.h>

/// What the user looks at and clicks on, for the usage metrics and for the trail in crash reports. Any thread.
namespace Tavu {

struct MetricsClick {
    QString action;     ///< "play"
    QString page = {};  ///< "preplay"
    QString type = {};  ///< of the item that it is about: "movie"
    QString context = {};
    QString pane = {};
    TavuMetricsUserInteractionMode mode = TavuMetricsUserInteractionMode::Unknown;
};

/// What the click does not say comes from the page, with all else that the page says of itself.
void ReportClick(const MetricsClick& click, const TavuNet::MetricsRecord& pageProperties = {});
/// On an entry of a list. It needs no action.
void ReportItemClick(const MetricsClick& click);
/// The user wants to see a page in another way: "ondeck".
void ReportToggleViewClick(const QString& page, TavuNet::MetadataType type, const QString& view);

/// The user sees a page, or what is like one: `ReportPageNavigation({{"page", "userPicker"}, {"mode", "modal"}})`.
void ReportPageNavigation(const TavuNet::MetricsRecord& pageProperties);

}  // namespace Tavu
