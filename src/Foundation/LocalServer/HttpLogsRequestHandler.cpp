#include "HttpLogsRequestHandler.h"

#include <Foundation/Tracing/PapertrailManager.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/LogIdentifier.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

bool HttpLogsRequestHandler::CanHandleRequest(const PathParser& path) const {
    return path.Segments() == QStringList{"resources", "logs"};
}

Async::Task<TavuHttpAnswer> HttpLogsRequestHandler::HandleRequestAsync(TavuHttpRequest request, std::stop_token) {
    if (request.method != HttpVerb::Get) co_return TavuHttpAnswer(400);
    const auto* networkLogging = PapertrailManager::Current();
    const bool isSentAnyway = networkLogging && networkLogging->Value();
    if (!isEnabled_ && !isSentAnyway) co_return TavuHttpAnswer(403);

    const QString name = request.Query().Get("log");
    const auto identifier = name.isEmpty() ? LogIdentifier::Tavu : ParseEnum<LogIdentifier>(name.toStdString());
    if (!identifier) co_return TavuHttpAnswer(400);
    const auto log = co_await TavuTrace::CopyLogAsync(*identifier);
    co_return log ? TavuHttpAnswer(200, ToDevice(*log), log->size(), "text/plain") : TavuHttpAnswer(404);
}

}  // namespace Tavu
