#include "ShareOperation.h"

#include <Net/Http/Paths.h>
#include <Net/Tracing/Log.h>

#include <QUrl>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log shareLog{"ShareOperation"};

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
    shareLog.Info("Completed");
}

void ShareOperation::ReportError(const QString& error) { shareLog.Warning("Failed: {0}", error); }

}  // namespace Tavu
