#include "ShareMenu.h"

#include <App/Popups/Dialogs.h>
#include <App/Popups/Toast.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QClipboard>
#include <QGuiApplication>

namespace Tavu {

namespace {

QString ToMessage(const ShareData& data) {
    return data.webLink.isValid() ? data.text + '\n' + data.webLink.toString(QUrl::FullyEncoded) : data.text;
}

}  // namespace

Async::Task<> SendByMailAsync(Platform::Mail message, std::stop_token token) {
    try {
        co_return co_await Platform::ComposeMailAsync(message, token);
    } catch (const std::runtime_error& failure) {
        TavuNet::Log("ShareMenu").Warning("{0}", failure.what());
    }
    co_await ShowSimpleDialogAsync(QObject::tr("Send by email"), QObject::tr("No email app accepted the message."),
                                   token);
}

TavuMenuFlyout::Commands MakeShareMenu(const ShareData& data) {
    const auto copy = Async::Make<Command>("copy", QObject::tr("Copy"), "clipboard");
    QObject::connect(copy.get(), &Command::triggered, [text = ToMessage(data)] {
        QGuiApplication::clipboard()->setText(text);
        Toast::Show({.content = QObject::tr("Copied")});
    });
    const auto mail = Async::Make<Command>("mail", QObject::tr("Send by email"), "envelope");
    QObject::connect(
        mail.get(), &Command::triggered,
        [message = Platform::Mail{.recipient = {}, .subject = data.title, .body = ToMessage(data), .attachment = {}}] {
            TavuNet::LogExceptionIfFaulted(SendByMailAsync(message, {}));
        });
    return {copy, mail};
}

}  // namespace Tavu
