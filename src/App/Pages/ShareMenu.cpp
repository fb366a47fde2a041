#include "ShareMenu.h"

#include <QClipboard>
#include <QDesktopServices>
#include <QGuiApplication>
#include <QUrlQuery>

namespace Tavu {

namespace {

QString ToMessage(const ShareData& data) {
    return data.webLink.isValid() ? data.text + '\n' + data.webLink.toString(QUrl::FullyEncoded) : data.text;
}

QUrl ToMail(const ShareData& data) {
    const auto escape = [](const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); };
    return QUrl("mailto:?subject=" + escape(data.title) + "&body=" + escape(ToMessage(data)));
}

}  // namespace

TavuMenuFlyout::Commands MakeShareMenu(const ShareData& data) {
    const auto copy = Async::Make<Command>("copy", QObject::tr("Copy"), "clipboard");
    QObject::connect(copy.get(), &Command::triggered,
                     [text = ToMessage(data)] { QGuiApplication::clipboard()->setText(text); });
    const auto mail = Async::Make<Command>("mail", QObject::tr("Send by e-mail"), "envelope");
    QObject::connect(mail.get(), &Command::triggered, [address = ToMail(data)] { QDesktopServices::openUrl(address); });
    return {copy, mail};
}

}  // namespace Tavu
