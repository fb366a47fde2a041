#pragma once

#include <App/Popups/FormPopup.h>

namespace Tavu {

enum class SendTextPopupOutcome { Cancel = 0, Sent = 1 };

/// Asks for a text and sends it. Main thread only.
class SendTextPopup : public ModalDialog<SendTextPopupOutcome, FormPopup> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString heading MEMBER heading_ CONSTANT)
    Q_PROPERTY(QString placeholder MEMBER placeholder_ CONSTANT)
    Q_PROPERTY(QString sendText MEMBER sendText_ CONSTANT)
    Q_PROPERTY(QString text READ Text WRITE SetText NOTIFY formChanged)

public:
    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Friends/SendTextPopup.qml"); }

    const QString& Text() const { return text_; }
    void SetText(const QString& text) { SetField(text_, text); }

protected:
    /// `sendText` is the text of the button, `text` the initial text of the field.
    SendTextPopup(QString heading, QString placeholder, QString sendText, QString text = {})
        : heading_(std::move(heading)),
          placeholder_(std::move(placeholder)),
          sendText_(std::move(sendText)),
          text_(std::move(text)) {}

    bool IsComplete() const override { return !text_.trimmed().isEmpty(); }
    SendTextPopupOutcome GetOutcome() const override {
        return WasSent() ? SendTextPopupOutcome::Sent : SendTextPopupOutcome::Cancel;
    }

private:
    const QString heading_;
    const QString placeholder_;
    const QString sendText_;
    QString text_;
};

}  // namespace Tavu
