#pragma once

#include <Async/Scope.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpAnswer.h>
#include <Net/Timelines/TimelineData.h>

#include <map>

namespace Tavu {

class EventManager;

/// Timelines for a controller that asked for them.
TavuNet::TavuHttpAnswer ToAnswer(const TavuNet::TimelineDataContainer& timelines,
                                 TavuNet::TimelineDataContainer::XmlOptions options);

/// A device that controls this one, and is told what plays here: at an address of its own, or when it asks.
struct ControllerSubscription {
    /// A controller that waits for the next timeline.
    using Poll = Async::Completion<TavuNet::TavuHttpAnswer>;

    /// To its latest address; null when it only asks.
    TavuNet::TavuClient::Pointer GetClient(std::chrono::milliseconds timeout) const;
    /// All that wait get these timelines.
    void AnswerPolls(TavuNet::TimelineDataContainer timelines, bool includeMetadata = false);

    QString id;
    QString name;
    QUrl address;          ///< empty when it only asks
    qint64 commandId = 0;  ///< of its latest command that is done
    int lastStatus = 200;  ///< what came of that
    std::vector<Poll> polls;
    struct News {
        TavuNet::TavuClient::Pointer client;
        QByteArray timelines;
    };
    std::optional<News> news;               ///< the latest, while it has not answered to earlier ones
    std::optional<Async::Task<>> telling;   ///< ends when it has heard all news, or does not answer
    std::chrono::milliseconds renewedAt{};  ///< by the clock's `Uptime`
};

/// All of them. A controller that is not heard of for 90 seconds is none any more. Main thread only.
class ControllerSubscriptions : public Async::Object {
public:
    using Subscription = std::shared_ptr<ControllerSubscription>;

    static constexpr std::chrono::seconds LongestSilence{90};
    static constexpr std::size_t Maximum = 50;

    /// `events` lives longer, and hears of those that come and go.
    ControllerSubscriptions(EventManager& events, Async::Clock& clock) : events_(events), clock_(clock) {}

    /// A controller that subscribes again keeps its place and its first name. When there are too many, the one that was
    /// silent for longest makes room: whoever invents controllers keeps no real one out.
    Subscription Subscribe(const QString& id, const QString& name);
    /// False when there is no such controller.
    bool Unsubscribe(const QString& id);
    /// All go at once. Returns those that were there.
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
