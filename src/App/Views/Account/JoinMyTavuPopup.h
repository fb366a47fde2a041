#pragma once

#include "JoinMyTavuPopupDataSource.h"

#include <App/Popups/ModalDialog.h>

namespace Tavu {

enum class JoinMyTavuPopupOutcome { Cancel = 0, SignedIn = 1 };

/// Creates an account with the account service, and signs in with it.
class JoinMyTavuPopup : public ModalDialog<JoinMyTavuPopupOutcome> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::JoinMyTavuPopupDataSource* dataSource READ DataSource CONSTANT)

public:
    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Account/JoinMyTavuPopup.qml"); }
    bool CanBeDismissed() const override { return !form_->IsJoining(); }

    JoinMyTavuPopupDataSource* DataSource() const { return form_.get(); }
    /// Does nothing before the form is complete, and while it runs.
    Q_INVOKABLE void Join();

protected:
    JoinMyTavuPopupOutcome GetOutcome() const override { return outcome_; }

private:
    Async::Task<> JoinAsync();

    const std::shared_ptr<JoinMyTavuPopupDataSource> form_ = Async::Make<JoinMyTavuPopupDataSource>();
    JoinMyTavuPopupOutcome outcome_ = JoinMyTavuPopupOutcome::Cancel;
};

}  // namespace Tavu
