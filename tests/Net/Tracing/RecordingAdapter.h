#pragma once

#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>

/// Stands for crash reporting and keeps what it was told.
class RecordingAdapter : public TavuNet::ICrashReportAdapter {
public:
    static std::shared_ptr<RecordingAdapter> Install() {
        const auto adapter = std::make_shared<RecordingAdapter>();
        TavuNet::CrashReportHelper::SetCrashReportAdapter(adapter);
        return adapter;
    }

    QStringList crumbs;
    QStringList reports;
    TavuNet::CrashReportTags tags;  ///< of the latest report
    bool isBroken = false;

    bool IsInitialized() const override { return true; }
    void SetRelease(const QString&) override {}
    void SetEnvironment(const QString&) override {}
    void SetUser(const QString&, const QString&, const QString&) override {}
    void SetDefaultExtraData(const QString&, const std::optional<QString>&) override {}
    void SetDefaultTagValue(const QString&, const std::optional<QString>&) override {}
    void LogLastException(std::exception_ptr) override {}
    Async::Task<> FlushAsync() override { return Done(); }

    void LeaveBreadCrumb(const QString& crumb) override {
        if (isBroken) throw std::runtime_error("No room for crumbs");
        crumbs << crumb;
    }
    Async::Task<> LogMessageAsync(QString message, TavuNet::CrashReportLogLevel,
                                  TavuNet::CrashReportTags messageTags) override {
        return Keep(message, messageTags);
    }
    Async::Task<> LogExceptionAsync(std::exception_ptr exception, TavuNet::CrashReportTags exceptionTags,
                                    TavuNet::CrashReportExtra) override {
        return Keep(QString::fromStdString(TavuNet::GetMessage(exception)), exceptionTags);
    }

private:
    static Async::Task<> Done() { co_return; }

    Async::Task<> Keep(const QString& report, const TavuNet::CrashReportTags& reportTags) {
        if (isBroken) throw std::runtime_error("No room for reports");
        reports << report;
        tags = reportTags;
        return Done();
    }
};
