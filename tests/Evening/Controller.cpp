#include "Controller.h"

#include "Waiting.h"

#include <QNetworkReply>
#include <QXmlStreamReader>

#include <memory>

namespace Evening {

Controller::Controller(const QUrl& player) : player_(player) {
    QXmlStreamReader resources(Ask("/resources"));
    while (!resources.atEnd() && identifier_.isEmpty())
        if (resources.readNext() == QXmlStreamReader::StartElement && resources.name() == u"Player")
            identifier_ = resources.attributes().value("machineIdentifier").toUtf8();
    if (identifier_.isEmpty()) throw StepFailure("a player at " + player.toString());
}

void Controller::Press(const QString& command) {
    Ask(QStringLiteral("/player/playback/%1?type=video&commandID=%2").arg(command).arg(++lastCommand_));
}

QByteArray Controller::Ask(const QString& address) {
    QNetworkRequest request(player_.resolved(QUrl(address)));
    request.setRawHeader("X-Tavu-Client-Identifier", "janes-telephone");
    request.setRawHeader("X-Tavu-Target-Client-Identifier", identifier_);
    const std::unique_ptr<QNetworkReply> reply(network_.get(request));
    WaitFor("an answer to " + address, [&] { return reply->isFinished(); });
    if (reply->error() != QNetworkReply::NoError) throw StepFailure(address + ": " + reply->errorString());
    return reply->readAll();
}

}  // namespace Evening
