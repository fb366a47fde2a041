#include "ShareMenu.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Mail.h>

#include <QClipboard>
#include <QGuiApplication>

namespace Tavu {

namespace {

QString ToMessage(const ShareData& data) {
    return data.webLink.isValid() ? data.text + '\n' + data.webLink.toString(QUrl::FullyEncoded) : data.text;
}

}  // namespace

TavuMenuFlyout::Commands MakeShareMenu(const ShareData& data) {
    const auto copy = Async::Make<Command>("copy", QObject::tr("Copy"), "clipboard");
    QObject::connect(copy.get(), &Command::triggered,
                     [text = ToMessage(data)] { QGuiApplication::clipboard()->setText(text); });
    const auto mail = Async::Make<Command>("mail", QObject::tr("Send by e-mail"), "envelope");
    QObject::connect(
        mail.get(), &Command::triggered,
        [message = Platform::Mail{.recipient = {}, .subject = data.title, .body = ToMessage(data), .attachment = {}}] {
            TavuNet::LogExceptionIfFaulted(Platform::ComposeMailAsync(message, {}));
        });
    return {copy, mail};
}

}  // namespace Tavu
