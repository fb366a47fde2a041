#pragma once

#include "ModalDialog.h"

namespace Tavu {

/// A popup with fields that people fill in and send. While that is under way, it can neither be changed nor closed. An
/// error is shown below the fields until somebody changes one of them or tries again. Main thread only.
class FormPopup : public ModalDialogBase {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(bool isBusy READ IsBusy NOTIFY formChanged)
    Q_PROPERTY(bool canSend READ CanSend NOTIFY formChanged)
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY errorTextChanged)

public:
    bool CanBeDismissed() const override { return !isBusy_; }
    bool IsBusy() const { return isBusy_; }
    bool CanSend() const { return !isBusy_ && IsComplete(); }
    const QString& ErrorText() const { return errorText_; }

    /// Sends the form, and closes the popup on success. Does nothing while the form is incomplete or being sent.
    Q_INVOKABLE void Send();

signals:
    void formChanged();
    void errorTextChanged();

protected:
    virtual bool IsComplete() const = 0;
    /// Fails with an exception whose text is shown to the user.
    virtual Async::Task<> SendAsync() = 0;
    bool WasSent() const { return wasSent_; }

    /// False when the field has this text already.
    bool SetField(QString& field, const QString& text);
    void SetErrorText(const QString& text) { SetProperty(errorText_, text, &FormPopup::errorTextChanged); }

private:
    Async::Task<> TryAsync();
    void SetBusy(bool isBusy);

    bool isBusy_ = false;
    bool wasSent_ = false;
    QString errorText_;
};

}  // namespace Tavu
