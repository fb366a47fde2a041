#pragma once

#include <Platform/Desktop/VoiceAssistant.h>
#include <Tasks/BackgroundTask.h>

namespace Tavu {

/// Plays what somebody asks for by voice: finds it, and hands it to the program with the window.
class VoiceCommandBackgroundTask : public BackgroundTask {
public:
    /// For the sentence on the command line.
    VoiceCommandBackgroundTask();
    explicit VoiceCommandBackgroundTask(std::shared_ptr<Platform::VoiceAssistant> assistant)
        : assistant_(std::move(assistant)) {}

    const char* Name() const override { return "VoiceCommandBackgroundTask"; }
    TavuNet::LogIdentifier LogIdentifier() const override { return TavuNet::LogIdentifier::VoiceCommandBackgroundTask; }
    Async::Task<> RunAsync(Process* process, std::stop_token token) override;
    /// A success when something plays.
    int ExitStatus() const override { return isLaunched_ ? EXIT_SUCCESS : EXIT_FAILURE; }

private:
    Async::Task<> ExecuteAsync(Process* process, Platform::VoiceCommand command, std::stop_token token);

    const std::shared_ptr<Platform::VoiceAssistant> assistant_;
    bool isLaunched_ = false;
};

}  // namespace Tavu
