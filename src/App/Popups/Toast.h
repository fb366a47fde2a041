#pragma once

#include "ModelessMessage.h"

#include <Platform/Desktop/Notifications.h>
#include <Platform/Process/ProcessWide.h>

namespace Tavu {

/// Tells the user some news: as a toast in our window or, while that is not in front, as a notification of the desktop.
///
///     Toast::Show({.content = tr("Controlling %1").arg(player.name)});
class Toast : public BindableBase, public Platform::ProcessWide<Toast> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* messages READ Messages CONSTANT)

public:
    /// Called with true when the toast was shown in the window or the notification was clicked, with false when the
    /// notification was closed.
    using OnActivated = std::function<void(bool isActivated)>;

    struct News {
        MessageType type = MessageType::Information;
        QString title;  ///< only outside
        QString content;
        QString imageFile;  ///< only outside
        OnActivated onActivated = {};
    };

    explicit Toast(Async::Clock& clock) : clock_(clock) {}

    /// Any thread.
    static void Show(News news);
    /// Removes the toasts in the window. Main thread.
    static void Clear() {
        if (Toast* toast = Current()) toast->messages_->Clear();
    }

    /// While this is false, news are shown as notifications of the desktop.
    void SetIsAppInForeground(bool isInForeground) { isAppInForeground_ = isInForeground; }
    ListModel* Messages() const { return messages_.get(); }

signals:
    /// The user has clicked a notification and wants to see the window.
    void clicked();

private:
    void ShowHere(const News& news);
    Async::Task<> ShowOutsideAsync(News news, std::stop_token token);

    Async::Clock& clock_;
    bool isAppInForeground_ = true;
    const std::shared_ptr<ModelessMessageDataSource::List> messages_ = Async::Make<ModelessMessageDataSource::List>();
    const std::shared_ptr<Platform::Notifications> notifications_ = Async::Make<Platform::Notifications>();
};

}  // namespace Tavu
