#include "ServerOrders.h"

#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// A server may change its decision, but the film must not restart more often than this.
constexpr std::chrono::minutes DecisionInterval{1};
constexpr std::chrono::seconds ReadingTime{5};

}  // namespace

void ServerTermination::TellUnlessShown(const VideoPlayerPageDataSource& data) const {
    const auto* message = data.ModelessMessage();
    const bool isShown = message && message->Message() == reason;
    if (isShown && Async::Clock::Current().Uptime() - receivedAt >= ReadingTime) return;
    LogExceptionIfFaulted(
        ShowSimpleDialogAsync(QObject::tr("Session terminated by server"), reason, UntilNextPlayRequest()));
}

ServerOrders::Order ServerOrders::Read(const ServerMediaDecision& decision, const VideoPlayback& film,
                                       PlayerState state) {
    // While a part opens, the answer may still be about the previous one.
    const bool isBetween = state == PlayerState::Opening || state == PlayerState::Stopped;
    if (decision.HasDecisionPart()) {
        if (isBetween || !IsNews(decision, film)) return {};
        decision.Dump();
        decidedAt_ = Async::Clock::Current().Uptime();
        return *(decision_ = decision);
    }
    const auto [code, text] = decision.Termination();
    const bool isAboutPreviousPart = isBetween && code == TavuServerDecisionInfo::SessionDoesNotExistOrTimedOut;
    if (!decision.IsTerminationRequested() || isAboutPreviousPart) return {};
    return ServerTermination{code.value_or(0), text, Async::Clock::Current().Uptime()};
}

/// Some servers repeat their decision in every answer, and an answer may be about the previous item.
bool ServerOrders::IsNews(const ServerMediaDecision& decision, const VideoPlayback& film) const {
    const auto& media = decision.GetDecisionItem()->Media();
    if (media.size() != 1 || !std::ranges::count(film.choice.item->Media(), media.front()->Id(), &TavuMedia::Id))
        return false;
    if (!decision_) return true;
    const auto facts = [](const ServerMediaDecision& one) {
        return std::tuple(one.GetDecisionMedia()->Id(), one.GeneralDecision().code, one.DirectPlayDecision().code,
                          one.GetAvailableBandwidth());
    };
    return facts(decision) != facts(*decision_) && Async::Clock::Current().Uptime() - decidedAt_ > DecisionInterval;
}

}  // namespace Tavu
