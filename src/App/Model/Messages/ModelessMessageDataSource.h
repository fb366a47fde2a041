#pragma once

#include <App/Model/Base/ObservableCollection.h>

namespace Tavu {

/// Something to tell people without asking them anything. It stands in a page until it has no text any more, or in a
/// list of messages until it leaves that. Main thread only.
class ModelessMessageDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(MessageType type READ Type CONSTANT)
    Q_PROPERTY(QString message READ Message WRITE SetMessage NOTIFY messageChanged)

public:
    enum MessageType { Undefined = 0, Information = 1, Error = 2 };
    Q_ENUM(MessageType)

    using Messages = ObservableCollection<ModelessMessageDataSource>;

    /// `owner` is the list, if any.
    ModelessMessageDataSource(MessageType type, QString message, std::weak_ptr<Messages> owner = {})
        : type_(type), message_(std::move(message)), owner_(std::move(owner)) {}

    MessageType Type() const { return type_; }
    const QString& Message() const { return message_; }
    void SetMessage(const QString& message) {
        SetProperty(message_, message, &ModelessMessageDataSource::messageChanged);
    }

    Q_INVOKABLE void Close();

signals:
    void messageChanged();

private:
    const MessageType type_;
    QString message_;
    const std::weak_ptr<Messages> owner_;
};

}  // namespace Tavu
