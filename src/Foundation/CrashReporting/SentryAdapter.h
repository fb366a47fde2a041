#pragma once

#include <CrashClient/CrashClient.h>
#include <Net/Tracing/CrashReportHelper.h>

#include <QDateTime>

#include <deque>
#include <mutex>

namespace Tavu {

/// Sends the reports of `CrashReportHelper` to the crash service, each with the latest breadcrumbs. Any thread.
class SentryAdapter : public TavuNet::ICrashReportAdapter {
public:
    explicit SentryAdapter(std::shared_ptr<CrashClient::CrashClient> client) : client_(std::move(client)) {}

    /// Turns crash reporting on, and sends the reports that earlier runs have left. Main thread. Throws
    /// std::invalid_argument when `dsn` is not the address of a service.
    static void Initialize(const QString& dsn);
    /// Turns crash reporting off, and deletes the reports that were not sent yet.
    static void Forbid();

    /// Makes the program log failures in work that was posted to the main thread and in tasks that nobody awaited,
    /// report them if crash reporting is on, and go on. Called on the main thread.
    static void EnsureAsyncHandlerContextRegistered();

    bool IsInitialized() const override { return true; }
    void SetRelease(const QString& release) override { client_->SetRelease(release); }
    void SetEnvironment(const QString& environment) override { client_->SetEnvironment(environment); }
    void SetUser(const QString& id, const QString& userName, const QString& eMail) override;
    void LeaveBreadCrumb(const QString& crumb) override;
    void SetDefaultExtraData(const QString& key, const std::optional<QString>& value) override;
    void SetDefaultTagValue(const QString& key, const std::optional<QString>& value) override;
    /// Throws std::out_of_range for an invalid level.
    Async::Task<> LogMessageAsync(QString message, TavuNet::CrashReportLogLevel level,
                                  TavuNet::CrashReportTags tags) override;
    Async::Task<> LogExceptionAsync(std::exception_ptr exception, TavuNet::CrashReportTags tags,
                                    TavuNet::CrashReportExtra extra) override;
    void LogLastException(std::exception_ptr exception) override;
    Async::Task<> FlushAsync() override { return client_->FlushAsync(); }

private:
    struct Breadcrumb {
        QDateTime timestamp;
        QString crumb;
    };

    /// The breadcrumbs as extra data of a report.
    TavuNet::CrashReportExtra Breadcrumbs() const;

    const std::shared_ptr<CrashClient::CrashClient> client_;
    mutable std::mutex mutex_;
    std::deque<Breadcrumb> breadcrumbs_;
};

}  // namespace Tavu
