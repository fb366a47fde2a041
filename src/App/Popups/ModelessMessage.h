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

/// A message that needs no answer: in a page as long as it is true, or as a toast above everything for some seconds.
/// Main thread.
class ModelessMessageDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString message READ Message NOTIFY messageChanged)
    Q_PROPERTY(bool isError READ IsError CONSTANT)

public:
    using List = ObservableCollection<ModelessMessageDataSource>;

    /// A message in a page. When it is closed, its text becomes empty, and the page hides it.
    ModelessMessageDataSource(MessageType type, QString message) : type_(type), message_(std::move(message)) {}

    /// No user can read more at once, and other devices in the network can cause toasts.
    static constexpr int MostToasts = 4;
    /// Appends a toast to `owner`, which removes itself after `timeout`, or earlier when newer ones need its place;
    /// errors stay longest. While a question is open, toasts are hidden, and their time begins anew after it.
    static std::shared_ptr<ModelessMessageDataSource> CreateToast(MessageType type, const QString& message,
                                                                  std::chrono::milliseconds timeout,
                                                                  const std::shared_ptr<List>& owner,
                                                                  Async::Clock& clock);

    const QString& Message() const { return message_; }
    bool IsError() const { return type_ == MessageType::Error; }
    Q_INVOKABLE void Close();

signals:
    void messageChanged();

private:
    Async::Task<> CloseAfterAsync(std::chrono::milliseconds time, Async::Clock* clock, std::stop_token token);

    const MessageType type_;
    QString message_;
    std::weak_ptr<List> owner_;  ///< empty for a message in a page
};

}  // namespace Tavu
