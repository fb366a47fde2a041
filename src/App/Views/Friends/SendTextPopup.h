#pragma once

#include <App/Popups/ModalDialog.h>

namespace Tavu {

enum class SendTextPopupOutcome { Cancel = 0, Sent = 1 };

/// Asks for a text and sends it. What goes wrong is said in the popup, and people can try again. Main thread only.
class SendTextPopup : public ModalDialog<SendTextPopupOutcome> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString heading MEMBER heading_ CONSTANT)
    Q_PROPERTY(QString placeholder MEMBER placeholder_ CONSTANT)
    Q_PROPERTY(QString sendText MEMBER sendText_ CONSTANT)
    Q_PROPERTY(QString text MEMBER text_ WRITE SetText NOTIFY formChanged)
    Q_PROPERTY(bool isSending READ IsSending NOTIFY formChanged)
    Q_PROPERTY(bool isSendButtonEnabled READ IsSendButtonEnabled NOTIFY formChanged)
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY formChanged)

public:
    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Friends/SendTextPopup.qml"); }
    bool CanBeDismissed() const override { return !isSending_; }

    void SetText(const QString& text);
    bool IsSending() const { return isSending_; }
    bool IsSendButtonEnabled() const { return !isSending_ && !text_.trimmed().isEmpty(); }
    const QString& ErrorText() const { return errorText_; }

    /// Does nothing while there is no text, and while it is being sent.
    Q_INVOKABLE void Send();

signals:
    void formChanged();

protected:
    /// `sendText` is that of the button, and `text` what stands there at first.
    SendTextPopup(QString heading, QString placeholder, QString sendText, QString text = {})
        : heading_(std::move(heading)),
          placeholder_(std::move(placeholder)),
          sendText_(std::move(sendText)),
          text_(std::move(text)) {}

    virtual Async::Task<> SendAsync(QString text) = 0;
    SendTextPopupOutcome GetOutcome() const override { return outcome_; }

private:
    Async::Task<> TrySendAsync();
    void Show(bool isSending, const QString& errorText);

    const QString heading_;
    const QString placeholder_;
    const QString sendText_;
    QString text_;
    QString errorText_;
    bool isSending_ = false;
    SendTextPopupOutcome outcome_ = SendTextPopupOutcome::Cancel;
};

}  // namespace Tavu
