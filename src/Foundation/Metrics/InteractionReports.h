#pragma once

#include "TavuMetricsUserInteractionMode.h"

#include <Net/Metrics/MetricsRecord.h>
#include <Net/Model/ItemTypes.h>

/// Reports what the user sees and clicks, to the usage metrics and as breadcrumbs for crash reports. Any thread.
namespace Tavu {

struct MetricsClick {
    QString action;     ///< "play"
    QString page = {};  ///< "preplay"
    QString type = {};  ///< of the item that was clicked: "movie"
    QString context = {};
    QString pane = {};
    TavuMetricsUserInteractionMode mode = TavuMetricsUserInteractionMode::Unknown;
};

/// Details that `click` leaves out are taken from the page's properties, which are all reported.
void ReportClick(const MetricsClick& click, const TavuNet::MetricsRecord& pageProperties = {});
/// A click on an entry of a list, which needs no action.
void ReportItemClick(const MetricsClick& click);
/// The user switches a page to another view: "ondeck".
void ReportToggleViewClick(const QString& page, TavuNet::MetadataType type, const QString& view);

/// The user sees a page, or something like a page: `ReportPageNavigation({{"page", "userPicker"}, {"mode", "modal"}})`.
void ReportPageNavigation(const TavuNet::MetricsRecord& pageProperties);

}  // namespace Tavu
