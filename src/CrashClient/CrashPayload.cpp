#include "CrashPayload.h"

#include "DesktopPlatformClient.h"

#include <Platform/Process/Exceptions.h>

#include <nlohmann/json.hpp>

#include <QDateTime>
#include <QUuid>

#include <array>
#include <cstring>
#include <sstream>

namespace CrashClient {

namespace {

using Json = nlohmann::ordered_json;

constexpr std::size_t maximumText = 64 << 10;

Json OrNull(const QString& text) { return text.isNull() ? Json() : Json(text.toStdString()); }

Json ToJson(const CrashTexts& texts) {
    Json object = Json::object();
    for (const auto& [key, text] : texts.asKeyValueRange()) object[key.toStdString()] = OrNull(text);
    return object;
}

Json ToJson(const CrashUser& user) {
    Json object = Json::object();
    if (!user.id.isNull()) object["id"] = user.id.toStdString();
    if (!user.username.isNull()) object["username"] = user.username.toStdString();
    if (!user.email.isNull()) object["email"] = user.email.toStdString();
    return object;
}

/// "   at Net.TavuClient.Send(int)" is the function "Send(int)" in "Net.TavuClient".
Json ParseStacktraceString(const std::string& stackTrace) {
    if (stackTrace.empty()) return nullptr;
    Json frames = Json::array();
    std::istringstream lines(stackTrace);
    for (std::string line; std::getline(lines, line);) {
        const std::size_t start = std::strlen("   at "), dot = line.rfind('.');
        frames.push_back(
            {{"filename", line.substr(start, dot - start)}, {"function", line.substr(dot + 1)}, {"lineno", 0}});
    }
    return frames;
}

/// The members that only the report of a failure has.
Json DescribeFailure(const std::vector<Platform::ExceptionFacts>& chain) {
    Json exceptions = Json::array();
    for (const auto& link : chain) {
        Json exception = {{"stacktrace", {{"frames", ParseStacktraceString(link.stackTrace)}}}};
        if (!link.module.empty()) exception["module"] = link.module;
        exception["type"] = chain.back().type;  // the innermost type, by which the service groups reports
        exception["value"] = link.message;
        exceptions.push_back(exception);
    }
    const Json& stackTrace = exceptions.back()["stacktrace"];
    Json failure = Json::object();
    // The first frame is the one that threw. The last one is always the start of the thread.
    if (const Json& frames = stackTrace["frames"]; !frames.empty())
        failure["culprit"] = frames[0].value("function", "") + " in " + frames[0].value("filename", "");
    failure["stacktrace"] = stackTrace;
    failure["exception"] = exceptions;
    return failure;
}

void ScrubTexts(Json& value, const Scrub& scrub) {
    if (value.is_string()) value = scrub(value.get_ref<const std::string&>().substr(0, maximumText));
    else if (value.is_structured())
        for (Json& member : value) ScrubTexts(member, scrub);
}

CrashPayload GetBasePayload(const std::string& message, const Json& failure, CrashLogLevel level,
                            const CrashContext& context, const Scrub& scrub) {
    const QString eventId = QUuid::createUuid().toString(QUuid::Id128);
    Json tags = ToJson(context.tags), extra = ToJson(context.extra);
    DesktopPlatformClient::AppendPlatformTags(tags);
    DesktopPlatformClient::AppendPlatformExtra(extra);

    Json payload;
    payload["event_id"] = eventId.toStdString();
    payload["project"] = context.project.toStdString();
    payload["release"] = OrNull(context.release);
    payload["level"] = std::array{"debug", "info", "warning", "error", "fatal"}.at(static_cast<std::size_t>(level));
    payload["timestamp"] = QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs).toStdString();
    payload["message"] = message;
    payload["platform"] = DesktopPlatformClient::platformTag;
    payload["logger"] = "root";
    payload.update(failure);
    if (context.user) payload["user"] = ToJson(*context.user);
    payload["tags"] = tags;
    payload["environment"] = OrNull(context.environment);
    payload["extra"] = extra;
    ScrubTexts(payload, scrub);
    // Texts of exceptions may be in any encoding.
    return {eventId, QByteArray::fromStdString(payload.dump(-1, ' ', false, Json::error_handler_t::replace))};
}

}  // namespace

CrashPayload GeneratePayload(const std::exception_ptr& exception, CrashLogLevel level, const CrashContext& context,
                             const Scrub& scrub) {
    const auto chain = Platform::Describe(exception);
    const auto& told = chain.size() > 1 ? chain[1] : chain.at(0);
    return GetBasePayload(chain.back().type + ": " + told.message, DescribeFailure(chain), level, context, scrub);
}

CrashPayload GeneratePayload(const QString& message, CrashLogLevel level, const CrashContext& context,
                             const Scrub& scrub) {
    return GetBasePayload(message.toStdString(), Json::object(), level, context, scrub);
}

}  // namespace CrashClient
