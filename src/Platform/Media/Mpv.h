#pragma once

#include "MpvLibrary.h"

#include <Async/Task.h>
#include <Platform/Network/OneServerProxy.h>

#include <QObject>
#include <QPointer>
#include <QTimer>
#include <QUrl>
#include <QVariant>

namespace Platform {

/// The wakeup callback for libmpv, which calls it often, on threads of its own, and must not be blocked. `react` runs
/// in an event of the thread that made this object, once for all calls before it, and no more when `receiver` is gone.
class MpvWakeup : public std::enable_shared_from_this<MpvWakeup> {
public:
    MpvWakeup(QObject* receiver, std::function<void()> react) : receiver_(receiver), react_(std::move(react)) {}

    /// The callback function; `wakeup` is its context.
    static void Notify(void* wakeup);

private:
    const Async::Home home_ = Async::Home::Current();
    const QPointer<QObject> receiver_;
    const std::function<void()> react_;
    std::atomic<bool> isNotified_ = false;
};

/// One player of libmpv, for video or music. It obeys only us: it uses no settings and scripts of the user, and opens
/// no file or host that only a server names. The handle (see `client.h`) is shared by the player and the code that
/// draws its pictures; the last of them destroys it, on a worker thread. Lives on a thread with an event loop.
class Mpv : public QObject {
    Q_OBJECT

public:
    using Time = std::chrono::milliseconds;
    using Handle = std::shared_ptr<mpv_handle>;
    using Options = std::vector<std::pair<QByteArray, QByteArray>>;

    /// The video filter to set where libmpv converts pictures on the processor; empty when none is needed. There it
    /// compresses no highlights, so an HDR picture needs a white.
    static QByteArray FilterForProcessor();

    /// The handle alone, for work that may block while it waits for events: a function for the thread pool. Fails with
    /// a message for the user when libmpv is not installed, or refuses to start.
    static Handle Open(const Options& options);
    static Async::Task<std::unique_ptr<Mpv>> StartAsync(Options options);
    ~Mpv() override;

    const Handle& Shared() const { return handle_; }

    /// Opens `address` in place of the present file. `options` apply to it alone.
    quint64 Load(const QUrl& address, const Route& route, Options options);
    /// Has `address` follow `present`, the file that was loaded last, without a gap. Returns 0 and does nothing when
    /// that is impossible.
    quint64 Append(const QUrl& address, const Route& route, const QUrl& present);
    /// Whether it is a playlist of segments (HLS), which names other addresses. A local file never counts as one: its
    /// segments were not downloaded with it. DASH is not played, because FFmpeg cannot be kept from opening what a
    /// list in a segment names.
    static bool IsList(const QUrl& address);

    // None of these blocks. The number that they return is repeated in the event that answers.

    quint64 Command(const std::vector<QByteArray>& arguments);
    void Set(const char* property, const QByteArray& value);
    /// When playback resumes without a sound device, looks for one again.
    void SetPaused(bool isPaused);
    quint64 Ask(const char* property);
    /// From now on, changes of this property are reported as events.
    void Observe(const char* property);
    /// At this hook the player waits, for each file, until `Continue` is called with the number in the event.
    void AddHook(const char* name);
    void Continue(quint64 hook);

    /// The value in an answer or a property change; invalid when there is none at present.
    static QVariant Value(const mpv_event& event);
    /// libmpv counts in seconds.
    static Time ToTime(const QVariant& seconds);
    static QByteArray ToSeconds(Time time);
    /// Whether a file that has ended was played to its end, and not cut off: libmpv reports a lost connection as the
    /// end of the file. Some files are far shorter than their duration, which is only an estimate; they were read to
    /// their last bytes. `size` is 0 when it is unknown.
    static bool HasPlayedAll(Time position, Time duration, qint64 bytesPlayed, qint64 size);
    const char* ErrorText(int error) const { return library_.error_string(error); }

signals:
    /// Every event of libmpv in order, except that log lines come last. `event` is valid until the slot returns.
    void eventReceived(const mpv_event& event);
    /// All events so far have been sent.
    void eventsDelivered();

private:
    explicit Mpv(Handle handle);
    Options Confine(const QUrl& address, const Route& route);
    void TakeEvents();
    void WatchOpening(mpv_event& event);
    /// True when the event was about sound devices.
    bool FollowSoundDevices(const mpv_event& event);

    const MpvLibrary& library_ = *MpvLibrary::Get();
    const Handle handle_;
    const std::shared_ptr<MpvWakeup> wakeup_ = std::make_shared<MpvWakeup>(this, [this] { TakeEvents(); });
    std::unique_ptr<OneServerProxy> serverProxy_;  ///< see `Confine`
    quint64 lastNumber_ = 0;
    QTimer opening_;  ///< runs while a file is being opened
    quint64 memoryBefore_ = 0;
    bool isTooLarge_ = false;  ///< the file was stopped by `opening_`
    bool isSilent_ = false;    ///< there was no sound device
    bool isObservingDevices_ = false;
    QVariant devices_;
};

}  // namespace Platform
