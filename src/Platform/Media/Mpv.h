#pragma once

#include "MpvLibrary.h"

#include <Async/Task.h>
#include <Platform/Network/OneServerProxy.h>

#include <QObject>
#include <QPointer>
#include <QUrl>
#include <QVariant>

namespace Platform {

/// What libmpv calls when it has news. It does so on threads of its own, often, and must not wait: `react` runs in an
/// event of the thread that made the bell, once for all calls before it, and no more when `receiver` is gone.
class MpvBell : public std::enable_shared_from_this<MpvBell> {
public:
    MpvBell(QObject* receiver, std::function<void()> react) : receiver_(receiver), react_(std::move(react)) {}

    /// The callback; `bell` is its context.
    static void Ring(void* bell);

private:
    const Async::Home home_ = Async::Home::Current();
    const QPointer<QObject> receiver_;
    const std::function<void()> react_;
    std::atomic<bool> isRung_ = false;
};

/// One player of libmpv, for video or music. It follows us alone: no settings and scripts of the user, no file or host
/// that only a server names. What `client.h` calls a handle belongs to the player and to whoever draws its pictures;
/// the last of them ends it, on a worker. Lives on a thread with an event loop.
class Mpv : public QObject {
    Q_OBJECT

public:
    using Handle = std::shared_ptr<mpv_handle>;
    using Options = std::vector<std::pair<QByteArray, QByteArray>>;

    /// The handle alone, for work that may wait for its events: a function for the thread pool. Fails with a text for
    /// people when libmpv is not there, or refuses.
    static Handle Open(const Options& options);
    static Async::Task<std::unique_ptr<Mpv>> StartAsync(Options options);
    ~Mpv() override;

    const Handle& Shared() const { return handle_; }

    /// Opens `address` instead of what is open, with `options` that hold for it alone.
    quint64 Load(const QUrl& address, const Way& way, Options options);
    /// It follows what is open, which was loaded by the same `way`. With the option "prefetch-playlist" it is
    /// opened before that, but with the options of what is open: so it has to be a file of the same server, as
    /// `IsAlike` says.
    quint64 Append(const QUrl& address, const Way& way);
    static bool IsAlike(const QUrl& address, const QUrl& other);
    /// Names others, where the pieces of a film lie. A file only pretends to: nobody has fetched its pieces with it.
    static bool IsList(const QUrl& address);

    // None of these waits. Numbers come back with the event that answers.

    quint64 Command(const std::vector<QByteArray>& arguments);
    void Set(const char* property, const QByteArray& value);
    /// Going on, it looks for a sound device again if it had none.
    void SetPaused(bool isPaused);
    quint64 Ask(const char* property);
    /// Its changes are told from now on.
    void Observe(const char* property);
    /// At that point of each file the player waits for `Continue` with the number in the event.
    void AddHook(const char* name);
    void Continue(quint64 hook);

    /// The value in an answer or a change; invalid when there is none at present.
    static QVariant Value(const mpv_event& event);
    const char* ErrorText(int error) const { return library_.error_string(error); }

signals:
    /// Everything that it tells, in its order, but for the log, whose lines come last; lasts until the slot returns.
    void told(const mpv_event& event);
    /// That was all for now.
    void toldAll();

private:
    explicit Mpv(Handle handle);
    Options Confine(const QUrl& address, const Way& way);
    void TakeEvents();
    /// Whether the event was about them.
    bool FollowSoundDevices(const mpv_event& event);

    const MpvLibrary& library_ = *MpvLibrary::Get();
    const Handle handle_;
    const std::shared_ptr<MpvBell> bell_ = std::make_shared<MpvBell>(this, [this] { TakeEvents(); });
    std::unique_ptr<OneServerProxy> serverProxy_;  ///< takes care of the server's name and of lists, see `Confine`
    quint64 lastNumber_ = 0;
    bool isSilent_ = false;  ///< for want of a sound device
    bool isToldOfDevices_ = false;
    QVariant devices_;
};

}  // namespace Platform
