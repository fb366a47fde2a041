#pragma once

#include <Platform/Desktop/VoiceAssistant.h>
#include <Tasks/BackgroundTask.h>

namespace Tavu {

/// Finds what the user asks for by voice, and has the program with the window play it.
class VoiceCommandBackgroundTask : public BackgroundTask {
public:
    /// Takes the sentence from the command line.
    VoiceCommandBackgroundTask();
    explicit VoiceCommandBackgroundTask(std::shared_ptr<Platform::VoiceAssistant> assistant)
        : assistant_(std::move(assistant)) {}

    const char* Name() const override { return "VoiceCommandBackgroundTask"; }
    TavuNet::LogIdentifier LogIdentifier() const override { return TavuNet::LogIdentifier::VoiceCommandBackgroundTask; }
    Async::Task<> RunAsync(Process* process, std::stop_token token) override;
    /// Success when something was found and is played.
    int ExitStatus() const override { return isLaunched_ ? EXIT_SUCCESS : EXIT_FAILURE; }

private:
    Async::Task<> ExecuteAsync(Process* process, Platform::VoiceCommand command, std::stop_token token);

    const std::shared_ptr<Platform::VoiceAssistant> assistant_;
    bool isLaunched_ = false;
};

}  // namespace Tavu
