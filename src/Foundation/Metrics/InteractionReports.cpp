#include "InteractionReports.h"

#include "TavuMetricsClient.h"

#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// "Clicked play in page preplay (type 'movie', context 'onDeck')"
void LeaveBreadCrumb(const QString& crumb, const MetricsRecord& details) {
    if (!TavuTrace::IsVerboseEnabled() && !CrashReportHelper::IsEnabled()) return;
    QStringList known;
    for (const auto& [name, value] : details)
        if (const QString text = value.toString(); !text.isNull()) known << name + " '" + text + '\'';
    const QString message = known.isEmpty() ? crumb : crumb + " (" + known.join(", ") + ')';
    Log("TavuMetricsClient").Verbose("{0}", message);
    CrashReportHelper::LeaveBreadCrumb(message.toStdString());
}

}  // namespace

void ReportClick(const MetricsClick& click, const MetricsRecord& pageProperties) {
    const QString page = click.page.isNull() ? Find(pageProperties, u"page").toString() : click.page;
    LeaveBreadCrumb("Clicked " + click.action + " in page " + page,
                    {{"type", click.type}, {"context", click.context}, {"pane", click.pane}});
    MetricsRecord properties{
        {"action", click.action},   {"page", page},       {"type", click.type},
        {"context", click.context}, {"pane", click.pane}, {"mode", ToMetricsMode(click.mode)},
    };
    for (const auto& entry : pageProperties) {
        const auto own =
            std::ranges::find_if(properties, [&](const auto& known) { return known.first == entry.first; });
        if (own == properties.end()) properties << entry;
        else if (own->second.toString().isNull()) own->second = entry.second;
    }
    TavuMetricsClient::Report({.name = "client:click", .properties = properties});
}

void ReportItemClick(const MetricsClick& click) {
    LeaveBreadCrumb("Clicked an item in page '" + click.page + '\'',
                    {{"type", click.type}, {"context", click.context}});
    TavuMetricsClient::Report({.name = "client:click",
                               .properties = {{"action", "item"},
                                              {"page", click.page},
                                              {"type", click.type},
                                              {"context", click.context},
                                              {"mode", ToMetricsMode(click.mode)}}});
}

void ReportToggleViewClick(const QString& page, MetadataType type, const QString& view) {
    LeaveBreadCrumb("Toggled " + view + " view in page '" + page + '\'', {{"type", ToMetricsType(type)}});
    TavuMetricsClient::Report(
        {.name = "client:click",
         .properties = {{"action", "toggleview"}, {"page", page}, {"type", ToMetricsType(type)}, {"view", view}}});
}

void ReportPageNavigation(const MetricsRecord& pageProperties) {
    const auto text = [&](QStringView key) { return Find(pageProperties, key); };
    LeaveBreadCrumb("Navigated to page " + text(u"page").toString(),
                    {{"type", text(u"type")}, {"pane", text(u"pane")}, {"mode", text(u"mode")}});
    TavuMetricsClient::Report(
        {.name = "client:view", .properties = pageProperties, .deviceStatus = DeviceStatusField::DisplayOrientation});
}

}  // namespace Tavu
