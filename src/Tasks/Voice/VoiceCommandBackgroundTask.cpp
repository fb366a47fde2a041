#include "VoiceCommandBackgroundTask.h"

#include "VoiceParser.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>

#include <QCoreApplication>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log voiceLog{"VoiceCommandBackgroundTask"};

template <class Parser>
std::shared_ptr<VoiceParser> Make(Platform::VoiceAssistant& assistant, const Platform::VoiceCommand& command,
                                  bool shuffle) {
    return Async::Make<Parser>(assistant, command, shuffle);
}

/// The commands that `src/Core/Voice` defines.
constexpr struct {
    const char* command;
    decltype(&Make<PlaylistVoiceParser>) make;
    bool shuffle;
} voiceParsers[] = {
    {"playMediaTitleByType", Make<TitlesByTypeVoiceParser>, false},
    {"shuffleMediaTitleByType", Make<TitlesByTypeVoiceParser>, true},
    {"playPlaylistByTitle", Make<PlaylistVoiceParser>, false},
    {"shufflePlaylistByTitle", Make<PlaylistVoiceParser>, true},
    {"playLibraryByTitle", Make<LibraryVoiceParser>, false},
    {"shuffleLibraryByTitle", Make<LibraryVoiceParser>, true},
};

std::shared_ptr<VoiceParser> MakeVoiceParser(Platform::VoiceAssistant& assistant,
                                             const Platform::VoiceCommand& command) {
    for (const auto& [name, make, shuffle] : voiceParsers)
        if (command.name == name) return make(assistant, command, shuffle);
    throw TavuException("No such voice command: " + command.name);
}

/// Makes sure that there is a server to search. This device has no library for that: while it is the primary server,
/// another one of the user's own servers takes its place.
Async::Task<> FindServerAsync(TavuServerManager* manager, std::stop_token token) {
    const auto isThere = [token](const auto& server) {
        return server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token);
    };
    const auto primary = manager->PrimaryServer();
    if (primary) co_await isThere(primary);
    if (!primary || !primary->IsSecondary()) co_return;
    for (const auto& server : manager->NonSharedServers())
        if (!server->IsSecondary() && co_await isThere(server) &&
            manager->SetPrimaryServer(server, PrimaryServerChangeReason::Fallback, "this device has no library"))
            co_return;
}

}  // namespace

VoiceCommandBackgroundTask::VoiceCommandBackgroundTask()
    : assistant_(Async::Make<Platform::TerminalVoiceAssistant>(QCoreApplication::arguments().sliced(1).join(' '))) {}

Async::Task<> VoiceCommandBackgroundTask::RunAsync(Process* process, std::stop_token token) {
    voiceLog.Crumb("Backgroundtask started");
    const auto command = co_await assistant_->GetVoiceCommandAsync(token);
    if (!command) co_return;
    std::exception_ptr failure;
    bool isAnswered = false;
    try {
        co_await ExecuteAsync(process, *command, token);
        co_return;
    } catch (const VoiceAnswer& answer) {
        failure = std::current_exception();
        isAnswered = true;
        assistant_->Say(answer.message);
    } catch (...) {
        failure = std::current_exception();
        if (IsOperationCanceledException(failure)) co_return;  // the user has cancelled
        assistant_->SayFailure();
    }
    voiceLog.Error("{0} while attempting to parse the voice command. {1}", GetInnerExceptionChainText(failure),
                   GetMessage(failure));
    if (!isAnswered) co_await CrashReportHelper::LogExceptionAsync(failure);
}

Async::Task<> VoiceCommandBackgroundTask::ExecuteAsync(Process* process, Platform::VoiceCommand command,
                                                       std::stop_token token) {
    voiceLog.Info("Parsing action for a voice command. Command text - ({0}), Command name - ({1}).", command.text,
                  command.name);
    const auto parser = MakeVoiceParser(*assistant_, command);
    co_await process->RestoreAsync();
    // The window would keep the request for whoever signs in next.
    if (process->preferences->IsAccountLocked()) throw VoiceAnswer("AccountLocked");
    co_await FindServerAsync(&*process->serverManager, token);
    const auto arguments = co_await parser->ExecuteVoiceCommandAsync(token);

    co_await TavuTrace::FlushAsync();  // so that these lines come before those of the application
    assistant_->LaunchApplication(arguments.ToLink());
    isLaunched_ = true;
    const QString answer = Resources::GetString("ApplicationLaunchTextAndVoice");
    assistant_->Say({answer, answer});
}

}  // namespace Tavu
