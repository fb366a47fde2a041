#include "Dialogs.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Tracing/Log.h>

#include <algorithm>

namespace Tavu {

Async::Task<int> Dialogs::ShowAsync(Pointer dialog, std::type_index type, const char* name) {
    Kind& kind = kinds_[type];
    if (kind.waiting) co_return MessageDialog::NoCommand;
    if (auto* events = EventManager::Current()) emit events->userAsked();
    if (kind.asked) {
        TavuNet::Log(name).Debug("Another dialog is currently showing. Waiting for it to be dismissed...");
        kind.waiting = dialog;
        co_await kind.asked->answer.Awaited().Ended();
        kind.waiting.reset();
    }
    kind.asked = dialog;
    queue_.push_back(dialog);
    ShowNext();

    const std::stop_callback endOfDialogs(Token(), [dialog] { dialog->answer.Cancel(); });
    const std::stop_callback givenUp(dialog->token, [dialog] { dialog->answer.Cancel(); });
    const auto answer = dialog->answer.Awaited();
    co_await answer.Ended();
    std::erase(queue_, dialog);
    ShowNext();
    if (kind.asked == dialog) kind.asked.reset();
    try {
        co_return co_await answer;
    } catch (const Async::OperationCanceled&) {
        if (Token().stop_requested()) throw;  // the program ends: nothing may follow an answer
        co_return MessageDialog::NoCommand;
    }
}

void Dialogs::SetCovered(bool isCovered) {
    isCovered_ = isCovered;
    ShowNext();
}

void Dialogs::ShowNext() {
    const auto next =
        std::ranges::find_if(queue_, [&](const Pointer& dialog) { return !isCovered_ || dialog->isForAnybody; });
    SetProperty(shown_, next == queue_.end() ? nullptr : next->get(), &Dialogs::currentChanged);
}

void Dialogs::CloseAll() {
    for (const auto& [type, kind] : kinds_)
        for (const auto& dialog : {kind.asked, kind.waiting})
            if (dialog && !dialog->isForAnybody) dialog->answer.Cancel();
}

void Dialogs::CloseThoseOfPage() {
    for (const auto& [type, kind] : kinds_)
        for (const auto& dialog : {kind.asked, kind.waiting})
            if (dialog && !dialog->isForAnybody && !dialog->token.stop_possible()) dialog->answer.Cancel();
}

Async::Task<> ShowSimpleDialogAsync(QString title, QString content, std::stop_token token) {
    enum class Read { Ok };
    co_await Dialogs::AskAsync(Question<Read>{.name = "SimpleDialog",
                                              .title = title,
                                              .content = content,
                                              .commands = {{QObject::tr("OK"), Read::Ok}},
                                              .defaultOutcome = Read::Ok,
                                              .token = token});
}

Async::Task<> ShowNoticeAsync(QString title, QString content) {
    enum class Noticed { Ok };  // a type of its own, so that it waits for no other dialog
    using enum Noticed;
    co_await Dialogs::AskAsync(Question<Noticed>{.name = "SimpleDialog",
                                                 .title = title,
                                                 .content = content,
                                                 .commands = {{QObject::tr("OK"), Ok}},
                                                 .defaultOutcome = Ok,
                                                 .isForAnybody = true});
}

Question<SimpleYesNoDialogOutcome> SimpleYesNoDialog(const QString& title, const QString& content) {
    using enum SimpleYesNoDialogOutcome;
    return {"SimpleYesNoDialog",
            title,
            content,
            {{Resources::GetString("Yes"), Yes}, {Resources::GetString("No"), No}},
            No};
}

}  // namespace Tavu
