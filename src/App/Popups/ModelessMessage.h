#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Async/Clock.h>
#include <Async/Scope.h>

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

    /// The user cannot read more in time, and other devices in the network can cause toasts.
    static constexpr int MostToasts = 4;
    /// How long a toast is shown when others wait for their turn.
    static constexpr std::chrono::seconds ReadingTime{4};
    /// Adds a toast to `owner`, whose first one is shown. It removes itself when it has been shown for `timeout`, or
    /// earlier when others wait. Errors come next, and a toast that says the same as one before replaces that.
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
    void CloseAfter(std::chrono::milliseconds time, Async::Clock& clock);
    Async::Task<> CloseAfterAsync(Async::Task<> time);

    const MessageType type_;
    QString message_;
    std::weak_ptr<List> owner_;  ///< empty for a message in a page
    std::chrono::milliseconds timeout_{0};
    std::chrono::milliseconds begin_{0};  ///< when its turn to be shown comes, by the clock's `Uptime`
    Async::Latest closing_{Token()};
};

}  // namespace Tavu
