#pragma once

#include "ModalDialog.h"

#include <any>

namespace Tavu {

/// Covers the page while work runs that must not be interrupted. Its outcome is the result of the work; empty when that
/// failed. When the user dismisses the popup, the work goes on.
class GenericProgressPopup : public ModalDialog<std::any> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title MEMBER title_ CONSTANT)

public:
    using Work = std::function<Async::Task<std::any>()>;

    GenericProgressPopup(QString title, Work work);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Popups/GenericProgressPopup.qml"); }

protected:
    std::any GetOutcome() const override { return outcome_; }

private:
    Async::Task<> RunAsync();

    const QString title_;
    const Work work_;
    std::any outcome_;
};

}  // namespace Tavu
