#pragma once

#include "ModalDialog.h"

#include <Net/Model/TavuItem.h>

namespace Tavu {

enum class RestartResumeDecision { Cancel = 0, Restart = 1, Resume = 2 };

/// Asks whether to resume playback where the user stopped, or to start over.
class PlayResumePopup : public ModalDialog<RestartResumeDecision> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title READ TitleText CONSTANT)
    Q_PROPERTY(QString itemTitle MEMBER itemTitle_ CONSTANT)

public:
    /// `item` was played in part. `title` names it: the question may come from another device.
    PlayResumePopup(std::shared_ptr<TavuNet::TavuItem> item, QString title)
        : item_(std::move(item)), itemTitle_(std::move(title)) {}

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Popups/PlayResumePopup.qml"); }
    bool IsLightDismissEnabled() const override { return true; }
    /// "Resume playback from 05:07?"
    QString TitleText() const;

    Q_INVOKABLE void Resume() { Answer(RestartResumeDecision::Resume); }
    Q_INVOKABLE void Restart() { Answer(RestartResumeDecision::Restart); }

protected:
    RestartResumeDecision GetOutcome() const override { return outcome_; }

private:
    void Answer(RestartResumeDecision decision) {
        outcome_ = decision;
        Close();
    }

    const std::shared_ptr<TavuNet::TavuItem> item_;
    const QString itemTitle_;
    RestartResumeDecision outcome_ = RestartResumeDecision::Cancel;
};

}  // namespace Tavu
