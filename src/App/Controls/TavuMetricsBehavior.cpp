#include "TavuMetricsBehavior.h"

#include <App/Window/InputMode.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Pages/PageNavigation.h>

#include <QQuickItem>

namespace Tavu {

void TavuMetricsBehavior::SetAction(const QString& action) {
    const bool isClickable = parent()->metaObject()->indexOfSignal("clicked()") >= 0;
    if (action_.isEmpty() && !action.isEmpty() && isClickable) connect(parent(), SIGNAL(clicked()), SLOT(OnClicked()));
    action_ = action;
}

void TavuMetricsBehavior::reportClick(const QString& action) const {
    if (action.isEmpty()) return;
    const auto* page = PageNavigation::Current();
    const auto properties = page ? page->GetMetricsPageProperties() : TavuNet::MetricsRecord();
    const MetricsClick click{
        .action = action,
        .page = TavuNet::Find(properties, u"page").toString(),
        .type = TavuNet::Find(properties, u"type").toString(),
        .pane = FindPaneName(),
        .mode = InputMode::LastInteraction(),
    };
    if (!click.page.isNull()) ReportClick(click);
}

void TavuMetricsBehavior::reportView(const QString& pageName) const { ReportPageNavigation({{"page", pageName}}); }

QString TavuMetricsBehavior::FindPaneName() const {
    for (auto* item = qobject_cast<QQuickItem*>(parent()); item; item = item->parentItem()) {
        const auto* behavior =
            qobject_cast<TavuMetricsBehavior*>(qmlAttachedPropertiesObject<TavuMetricsBehavior>(item, false));
        if (behavior && !behavior->paneName_.isNull()) return behavior->paneName_;
    }
    return {};
}

}  // namespace Tavu
