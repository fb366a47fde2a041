#include "RateReminder.h"

#include <App/Pages/PageBase.h>
#include <App/Popups/Dialogs.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Texts/HelpPages.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tools/ProtocolText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QDesktopServices>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr int fewestLaunches = 7;
constexpr double longestWait = 3;  ///< days
constexpr int tooFewPlaybacks = 3;

double DaysSinceFirstLaunch() {
    constexpr double day = std::chrono::milliseconds(std::chrono::days(1)).count();
    return double(Preferences::Current()->RateReminderLaunchDate().msecsTo(QDateTime::currentDateTimeUtc())) / day;
}

/// Why the user is not asked now; empty when he is.
std::string FindReasonAgainst(const PageBase* page) {
    auto& preferences = *Preferences::Current();
    const auto answer = preferences.RateReminder();
    if (answer != RateReminder::Later) return fmt::format("current option is {}", EnumName(answer));
    if (helpPages.store.isEmpty()) return "we're not the official package";
    if (!page || page->IsRemoteControlPage() || !page->CanShowPopup()) return "current page cannot show a popup";
    const int launches = preferences.RateReminderLaunchCount();
    if (launches < fewestLaunches) return fmt::format("we've only been launched {} times", launches);
    const double days = DaysSinceFirstLaunch();
    if (days <= longestWait) return fmt::format("the first launch only happened {:.1f} days ago", days);
    const int playbacks = preferences.RateReminderSuccessfulPlaybackCount();
    if (playbacks <= tooFewPlaybacks) return fmt::format("we've only done {} successful playbacks", playbacks);
    return {};
}

Async::Task<> ShowReminderAsync() {
    co_await Async::Enter{Async::Home::Current()};  // the user may be about to open another page
    auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
    if (const auto reason = FindReasonAgainst(page); !reason.empty())
        co_return Log("RateReminderHelper").Verbose("Not asking user to rate app since {0}", reason);

    using enum RateReminder;
    const Question<RateReminder> question{
        .name = "AppRaterPopup",
        .title = QObject::tr("Enjoying Tavu?"),
        .content = QObject::tr("A rating helps others find it. It only takes a minute."),
        .commands = {{QObject::tr("Never"), Never}, {QObject::tr("Later"), Later}, {QObject::tr("Rate"), Rated}},
        .defaultOutcome = Later,
        .token = page->PageScope().Token(),
    };
    const auto answer = co_await Dialogs::AskAsync(question);
    auto& preferences = *Preferences::Current();
    preferences.RateReminder.Set(answer);
    if (answer == Rated) QDesktopServices::openUrl(helpPages.store);
    if (answer != Later) co_return;
    preferences.RateReminderLaunchCount.Set(0);
    preferences.RateReminderLaunchDate.Set(QDateTime::currentDateTimeUtc());
}

}  // namespace

void RateReminderHelper::CountLaunch(const QString& arguments) {
    auto& preferences = *Preferences::Current();
    if (preferences.RateReminderLaunchDate() == Never())
        preferences.RateReminderLaunchDate.Set(QDateTime::currentDateTimeUtc());
    if (preferences.RateReminder() == RateReminder::Later && arguments.isEmpty())
        preferences.RateReminderLaunchCount.Set(preferences.RateReminderLaunchCount() + 1);
}

void RateReminderHelper::ShowReminder() { LogExceptionIfFaulted(ShowReminderAsync()); }

}  // namespace Tavu
