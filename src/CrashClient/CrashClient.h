#pragma once

#include "CrashPayload.h"
#include "Dsn.h"

#include <Async/Clock.h>
#include <Async/Lock.h>

#include <mutex>

namespace CrashClient {

/// Turns failures and messages into reports, keeps them on the disk, and sends them to a service that speaks the Sentry
/// store protocol. Any thread may call it; it sends on the thread that made it, which needs an event loop. It never
/// fails its caller: a report that cannot be made or stored is lost.
class CrashClient : public Async::Object {
public:
    /// Every text of a report passes `scrub` before it is stored.
    CrashClient(Dsn dsn, Scrub scrub, Async::Clock& clock);

    void SetRelease(const QString& release);
    void SetEnvironment(const QString& environment);
    void SetUser(const CrashUser& user);
    /// Adds this entry to every report from now on, in place of the report's own with the same key. Without a value,
    /// removes it.
    void SetDefaultTag(const QString& key, const std::optional<QString>& value);
    void SetDefaultExtra(const QString& key, const std::optional<QString>& value);

    /// The report is made before these return, and stored when the task is done.
    Async::Task<> CaptureExceptionAsync(std::exception_ptr exception, CrashTexts tags, CrashTexts extra);
    Async::Task<> CaptureMessageAsync(QString message, CrashLogLevel level, CrashTexts tags, CrashTexts extra);

    /// For a process that is about to end: stores the report before it returns, and those that were still being stored.
    void CaptureLastException(const std::exception_ptr& exception, const CrashTexts& extra);

    /// Sends the stored reports. Those that the service does not accept stay for the next time.
    Async::Task<> FlushAsync();

private:
    struct Flush;

    CrashContext Context(const CrashTexts& tags, const CrashTexts& extra) const;
    template <class Make>
    Async::Task<> StoreAsync(Make make);

    Async::Task<> SendStoredAsync(std::stop_token token);
    Async::Task<> SendWaitingAsync(std::shared_ptr<Flush> flush, std::stop_token token);
    Async::Task<bool> SendAsync(std::shared_ptr<Flush> flush, QByteArray report, std::stop_token token);

    const Dsn dsn_;
    const QByteArray authentication_;
    const Scrub scrub_;
    Async::Clock& clock_;
    const Async::Home home_ = Async::Home::Current();
    Async::Lock sending_;

    mutable std::mutex mutex_;
    CrashContext context_;
    QMap<QString, QByteArray> unstored_;  // reports on their way to the disk
};

}  // namespace CrashClient
