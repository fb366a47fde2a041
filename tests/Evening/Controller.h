#pragma once

#include <QNetworkAccessManager>
#include <QUrl>

namespace Evening {

/// Another device in the house, from which somebody controls the player on this one.
class Controller {
public:
    /// Asks the player at this address for its identifier.
    explicit Controller(const QUrl& player);

    /// "pause"
    void Press(const QString& command);

private:
    /// Throws a `StepFailure` unless the request succeeds.
    QByteArray Ask(const QString& address);

    const QUrl player_;
    QByteArray identifier_;
    int lastCommand_ = 0;
    QNetworkAccessManager network_;
};

}  // namespace Evening
