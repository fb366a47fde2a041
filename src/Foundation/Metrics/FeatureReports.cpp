#include "FeatureReports.h"

#include "TavuMetricsClient.h"

namespace Tavu {

void ReportChannelLaunch(const QString& identifier) {
    TavuMetricsClient::Report(
        {.name = "channel:launch", .properties = {{"identifier", identifier.isNull() ? QString("") : identifier}}});
}

void ReportSearch(const QString& page, const QString& type) {
    TavuMetricsClient::Report({.name = "client:search", .properties = {{"page", page}, {"type", type}}});
}

void ReportClientUpload(TavuNet::MetadataType type) {
    TavuMetricsClient::Report(
        {.name = "client:upload", .properties = {{"type", TavuNet::ToMetricsType(type)}}, .isInteraction = false});
}

void ReportClaimServer() { TavuMetricsClient::Report({.name = "client:claimServer"}); }
void ReportClaimServerFailure() { TavuMetricsClient::Report({.name = "client:claimServerFailure"}); }
void ReportClientSignUp() { TavuMetricsClient::Report({.name = "client:signup"}); }

}  // namespace Tavu
