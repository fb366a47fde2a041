#include "AdvancedPreferencesFlyoutDataSource.h"

#include <App/Popups/Dialogs.h>
#include <Foundation/Diagnostics/Diagnostics.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Tracing/PapertrailManager.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Services/ReleaseInformation.h>
#include <Net/TavuException.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Mail.h>

#include <QDesktopServices>
#include <QFileInfo>
#include <QTime>

namespace Tavu {

using TavuNet::TavuEventLevel;

namespace {

Async::Task<> TellProblemAsync(QString problem) {
    return ShowSimpleDialogAsync(QObject::tr("Error sending diagnostics"), problem);
}

/// Opens the folder of the archive, so that the user can also attach it by hand, and a message with it that is ready to
/// be sent.
Async::Task<> OfferDiagnosticsAsync(QString archive, std::stop_token token) {
    const QString folder = QFileInfo(archive).path();
    QDesktopServices::openUrl(QUrl::fromLocalFile(folder));
    const QString body = QObject::tr(
        "This email contains diagnostics from device %1, gathered at %2 UTC.\n\n"
        "If there is no attachment, please attach “Diagnostics.zip” from: %3");
    const QString now = QLocale().toString(QDateTime::currentDateTimeUtc(), QLocale::ShortFormat);
    try {
        co_return co_await Platform::ComposeMailAsync(
            {
                .recipient = TavuNet::TavuServerManager::Current()->MyTavuAccount().emailAddress,
                .subject = QObject::tr("Tavu for %1 diagnostics").arg("Linux"),
                .body = body.arg(Preferences::Current()->DeviceName(), now, folder),
                .attachment = archive,
            },
            token);
    } catch (const std::runtime_error&) {
        TavuNet::Log("DiagnosticsSender").Failed("emailing zip file");
    }
    // Name the folder: no file manager may have opened it either.
    co_await TellProblemAsync(
        QObject::tr("No email app found. Please attach “Diagnostics.zip” from %1 to an email.").arg(folder));
}

Async::Task<> SendDiagnosticsAsync(std::stop_token token) {
    QString problem;
    try {
        const QString archive = co_await WriteDiagnosticsAsync();
        Async::ThrowIfCanceled(token);  // the settings were closed meanwhile
        // Do not wait for the mail program. It may take longer than the settings are open.
        TavuNet::LogExceptionIfFaulted(
            OfferDiagnosticsAsync(archive, AppLifetimeStatus::Current()->CancellationToken()));
    } catch (const TavuNet::TavuException& failure) {
        problem = failure.what();
    }
    if (!problem.isEmpty()) co_await TellProblemAsync(problem);
}

}  // namespace

AdvancedPreferencesFlyoutDataSource::AdvancedPreferencesFlyoutDataSource()
    : SettingsFlyoutDataSourceBase(PreferencesPageSection::Advanced, tr("Advanced"), "tools") {
    auto& preferences = *Preferences::Current();
    auto& sending = *PapertrailManager::Current();

    AddHeading(tr("Troubleshooting"));
    const SettingValue::Binding logging{
        [&] { return QVariant(preferences.LogFileTraceLevel() != TavuEventLevel::Off); },
        [&](const QVariant& isOn) {
            preferences.LogFileTraceLevel.Set(isOn.toBool() ? TavuEventLevel::Verbose : TavuEventLevel::Off);
            if (!isOn.toBool()) sending.SetValue(false);
        },
    };
    const bool isBeta = TavuNet::ReleaseInformation::IsBetaTest();
    AddFollowing(preferences.LogFileTraceLevel, Async::Make<SettingValue>(tr("Keep a log"), "ToggleSetting", logging))
        .Explain(isBeta ? tr("Always on in beta versions.") : QString())
        .EnableWhile([isBeta] { return !isBeta; });
    const SettingValue::Binding networkLogging{
        [&] { return QVariant(sending.Value()); },
        [&](const QVariant& isOn) { sending.SetValue(isOn.toBool()); },
    };
    networkLogging_ = &AddFollowing(preferences.LogFileTraceLevel,
                                    Async::Make<SettingValue>(QString(), "ToggleSetting", networkLogging));
    networkLogging_
        ->Explain(sending.HasCollector() ? tr("Sends the logs of Tavu and your servers to support.")
                                         : tr("Lets others on your network read the log while they help you."))
        .EnableWhile([&] {
            return preferences.LogFileTraceLevel() != TavuEventLevel::Off &&
                   TavuNet::TavuServerManager::Current()->MyTavuAccount().IsSignedIn();
        });
    ShowRemainingTime();
    AddLine(Async::Make<SettingButton>(tr("Diagnostics"), tr("Send"), &SendDiagnosticsAsync))
        .Explain(tr(
            "Creates an email with your logs and settings, without passwords. You can review it before you send it."));

    AddHeading(tr("Help improve Tavu"));
    Add(tr("Send usage data"), preferences.EnableAnalytics);
    Add(tr("Send crash reports"), preferences.EnableCrashReporting);

    connect(&sending, &PapertrailManager::valueChanged, this,
            &AdvancedPreferencesFlyoutDataSource::OnNetworkLoggingChanged);
}

void AdvancedPreferencesFlyoutDataSource::OnFlyoutLoaded() { OnNetworkLoggingChanged(); }

void AdvancedPreferencesFlyoutDataSource::OnNetworkLoggingChanged() {
    networkLogging_->OnPropertiesChanged();
    ShowRemainingTime();
    if (PapertrailManager::Current()->Value()) TavuNet::LogExceptionIfFaulted(CountDownAsync(countdown_.Begin()));
    else countdown_.End();
}

Async::Task<> AdvancedPreferencesFlyoutDataSource::CountDownAsync(std::stop_token token) {
    while (true) {
        co_await Async::Clock::Current().DelayAsync(std::chrono::milliseconds(500), token);
        ShowRemainingTime();
    }
}

void AdvancedPreferencesFlyoutDataSource::ShowRemainingTime() {
    const auto& sending = *PapertrailManager::Current();
    const auto time = sending.Value() ? sending.Remaining() : sending.Timeout();
    networkLogging_->SetTitle(
        tr("Network logging (%1)").arg(QTime::fromMSecsSinceStartOfDay(int(time.count())).toString("mm:ss")));
}

}  // namespace Tavu
