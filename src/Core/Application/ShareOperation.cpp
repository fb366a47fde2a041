#include "ShareOperation.h"

#include <Net/Http/Paths.h>
#include <Net/Tracing/TavuTrace.h>

#include <QUrl>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto shareTag = "ShareOperation";

}  // namespace

std::optional<ShareOperation> ShareOperation::FromArgument(const QString& argument) {
    if (!argument.contains(':') || !UriSchemes::IsHttpOrHttps(argument.section(':', 0, 0).toLower()))
        return std::nullopt;
    ShareOperation operation;
    if (const QUrl link(argument); link.isValid() && !link.host().isEmpty()) operation.webLink_ = argument;
    return operation;
}

void ShareOperation::ReportCompleted() {
    isCompleted_ = true;
    TavuTrace::Info("[{0}] - Completed", shareTag);
}

void ShareOperation::ReportError(const QString& error) { TavuTrace::Warning("[{0}] - Failed: {1}", shareTag, error); }

}  // namespace Tavu
