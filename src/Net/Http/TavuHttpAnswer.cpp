#include "TavuHttpAnswer.h"

#include <Net/Model/TavuContainer.h>

namespace TavuNet {

namespace {

using namespace std::chrono_literals;

QByteArray ToXml(const TavuError& error) {
    XmlWriter writer;
    writer.Start("Response");
    if (error.errorCode) writer.Attribute("code", std::to_string(*error.errorCode));
    if (!error.status.isEmpty()) writer.Attribute("status", error.status.toStdString());
    writer.End();
    return writer.Text();
}

}  // namespace

TavuHttpAnswer::TavuHttpAnswer(int statusCode) : TavuHttpAnswer(statusCode, nullptr, 0, {}) {}

TavuHttpAnswer::TavuHttpAnswer(int statusCode, std::shared_ptr<QIODevice> body, std::optional<qint64> contentLength,
                               const QByteArray& contentType)
    : statusCode(statusCode), body(std::move(body)) {
    if (!contentType.isEmpty()) headers.Add("Content-Type", contentType);
    if (contentLength) headers.Add("Content-Length", QByteArray::number(*contentLength));
}

TavuHttpAnswer::TavuHttpAnswer(int statusCode, const QByteArray& xml)
    : TavuHttpAnswer(statusCode, ToDevice(xml), xml.size(), "text/xml") {}

TavuHttpAnswer::TavuHttpAnswer(int statusCode, const TavuError& error) : TavuHttpAnswer(statusCode, ToXml(error)) {}

TavuHttpAnswer TavuHttpAnswer::Redirect(const QByteArray& location) {
    TavuHttpAnswer answer(301);
    answer.headers.Add("Location", location);
    return answer;
}

TavuHttpAnswer TavuHttpAnswer::AccessGranted(const TavuHttpRequest& request) {
    TavuHttpAnswer answer(200);
    constexpr auto asked = "Access-Control-Request-Headers";
    if (request.headers.Has(asked)) answer.headers.Add("Access-Control-Allow-Headers", request.headers.Get(asked));
    answer.headers.Add("Access-Control-Allow-Methods", "GET, POST, OPTIONS, HEAD");
    answer.headers.Add("Access-Control-Allow-Origin", request.headers.Get("Origin"));
    answer.headers.Add("Access-Control-Max-Age", QByteArray::number(std::chrono::seconds(14 * 24h).count()));
    return answer;
}

TavuHttpAnswer TavuHttpAnswer::FromContainer(const TavuContainer& container) {
    XmlWriter writer;
    container.ToXml(writer, FailedItems::LogAndSkip);
    return TavuHttpAnswer(200, writer.Text());
}

}  // namespace TavuNet
