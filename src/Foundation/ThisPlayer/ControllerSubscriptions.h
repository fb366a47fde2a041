#pragma once

#include <Async/Scope.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpAnswer.h>
#include <Net/Timelines/TimelineData.h>

#include <map>

namespace Tavu {

class EventManager;

/// The HTTP answer to a controller that polls for timelines.
TavuNet::TavuHttpAnswer ToAnswer(const TavuNet::TimelineDataContainer& timelines,
                                 TavuNet::TimelineDataContainer::XmlOptions options);

/// A device that controls this one. It gets timelines of what plays here: either at its own address, or as answers to
/// its polls.
struct ControllerSubscription {
    /// A request that waits for the next timeline.
    using Poll = Async::Completion<TavuNet::TavuHttpAnswer>;

    /// A client for its latest address; null when it only polls.
    TavuNet::TavuClient::Pointer GetClient(std::chrono::milliseconds timeout) const;
    /// Answers all waiting polls with these timelines.
    void AnswerPolls(TavuNet::TimelineDataContainer timelines, bool includeMetadata = false);

    QString id;
    QString name;
    QUrl address;          ///< empty when it only polls
    qint64 commandId = 0;  ///< of its latest command that was carried out
    int lastStatus = 200;  ///< the HTTP status of that command
    std::vector<Poll> polls;
    struct PendingTimelines {
        TavuNet::TavuClient::Pointer client;
        QByteArray timelines;
    };
    std::optional<PendingTimelines> pending;  ///< the latest, while earlier ones are still being sent
    std::optional<Async::Task<>> sending;     ///< completes when all timelines are sent, or have failed
    std::chrono::milliseconds renewedAt{};    ///< by the clock's `Uptime`
};

/// All controllers of this device. A subscription that is not renewed for 90 seconds ends. Main thread only.
class ControllerSubscriptions : public Async::Object {
public:
    using Subscription = std::shared_ptr<ControllerSubscription>;

    static constexpr std::chrono::seconds LongestSilence{90};
    static constexpr std::size_t Maximum = 50;

    /// `events` must outlive this object. It announces when controllers are added and removed.
    ControllerSubscriptions(EventManager& events, Async::Clock& clock) : events_(events), clock_(clock) {}

    /// Adds a controller, or renews its subscription, which keeps its first name. When there are too many, the one that
    /// was silent for longest is removed, so that invented controllers cannot keep real ones out.
    Subscription Subscribe(const QString& id, const QString& name);
    /// False when there is no such controller.
    bool Unsubscribe(const QString& id);
    /// Removes all controllers, and returns them.
    std::vector<Subscription> Clear();

    bool IsEmpty() const { return subscriptions_.empty(); }
    std::vector<Subscription> All() const;
    /// Null when there is no such controller.
    Subscription Find(const QString& id) const;

private:
    Async::Task<> RemoveSilentOnesAsync(std::stop_token token);
    void OnEmpty();

    EventManager& events_;
    Async::Clock& clock_;
    std::map<QString, Subscription> subscriptions_;
    Async::Latest expiry_{Token()};
};

}  // namespace Tavu
