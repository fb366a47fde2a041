#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Async/Clock.h>

namespace Tavu {

enum class MessageType { Undefined = 0, Information = 1, Error = 2 };

namespace ModelessMessageDuration {
inline constexpr std::chrono::seconds Short{5};
inline constexpr std::chrono::seconds Medium{10};
inline constexpr std::chrono::seconds Long{15};
}  // namespace ModelessMessageDuration

/// Something to know that needs no answer: in a page while it is true, or floating above all for a while. Main thread.
class ModelessMessageDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString message READ Message NOTIFY messageChanged)
    Q_PROPERTY(bool isError READ IsError CONSTANT)

public:
    using List = ObservableCollection<ModelessMessageDataSource>;

    /// Stays in its page until it is closed; then its text is empty, and the page hides it.
    ModelessMessageDataSource(MessageType type, QString message) : type_(type), message_(std::move(message)) {}

    /// What the user can take in at one go. Others in the network can cause toasts.
    static constexpr int MostToasts = 4;
    /// One at the end of `owner`, which it leaves after the time, or when others need its place.
    static std::shared_ptr<ModelessMessageDataSource> CreateToast(MessageType type, const QString& message,
                                                                  std::chrono::milliseconds timeout,
                                                                  const std::shared_ptr<List>& owner,
                                                                  Async::Clock& clock);

    MessageType Type() const { return type_; }
    const QString& Message() const { return message_; }
    bool IsError() const { return type_ == MessageType::Error; }
    Q_INVOKABLE void Close();

signals:
    void messageChanged();

private:
    Async::Task<> CloseAfterAsync(Async::Task<> time);

    const MessageType type_;
    QString message_;
    std::weak_ptr<List> owner_;  ///< none in a page
};

}  // namespace Tavu
