#pragma once

#include <Net/Account/MyTavuHosts.h>

#include <QtQml/qqmlregistration.h>
#include <QObject>

namespace Tavu {

/// Whether anybody can sign in here. Without an account service, nothing offers that.
class SigningIn : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(bool isPossible READ IsPossible CONSTANT)

public:
    /// The installation names an account service.
    static bool IsPossible() { return !TavuNet::MyTavuHosts::MyTavuUrl().isEmpty(); }
    /// `hint`, which tells the user to sign in, or why that is not possible.
    Q_INVOKABLE static QString Explain(const QString& hint) {
        return IsPossible() ? hint : tr("No account service is set up for this installation.");
    }
};

}  // namespace Tavu
