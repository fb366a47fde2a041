#pragma once

#include "VoiceCommands.h"

#include <Async/Task.h>

#include <cstdio>

#include <unistd.h>

namespace Platform {

/// An answer, as it is shown and as it is spoken.
struct VoiceMessage {
    QString text;
    QString voice;
};

/// One of several options to choose from.
struct VoiceTile {
    QString title;
    QString firstLine = {};
    QString secondLine = {};
};

struct VoiceQuestion {
    VoiceMessage message;
    VoiceMessage repeatMessage;  ///< after an answer that was not understood
    QList<VoiceTile> tiles = {};
};

/// Connects a user who speaks with the program that carries out the command. Main thread.
class VoiceAssistant : public Async::Object {
public:
    virtual ~VoiceAssistant() = default;

    /// None when our program has no such command; the user has been told so.
    virtual Async::Task<std::optional<VoiceCommand>> GetVoiceCommandAsync(std::stop_token token) = 0;
    /// The index of the tile that the user chooses; none when the user leaves without an answer.
    virtual Async::Task<std::optional<int>> ChooseAsync(VoiceQuestion question, std::stop_token token) = 0;
    virtual Async::Task<std::optional<bool>> ConfirmAsync(VoiceQuestion question, std::stop_token token) = 0;
    virtual void Say(const VoiceMessage& message) = 0;
    /// For a failure that the program has no message for.
    virtual void SayFailure() = 0;
    /// Opens a link with the program that has a window. Fails with a std::runtime_error when that cannot be started.
    virtual void LaunchApplication(const QString& link) = 0;
};

/// Linux has no voice assistant, so this one uses the terminal.
class TerminalVoiceAssistant : public VoiceAssistant {
public:
    explicit TerminalVoiceAssistant(QString sentence, int input = STDIN_FILENO, std::FILE* output = stdout)
        : sentence_(std::move(sentence)), input_(input), output_(output) {}

    Async::Task<std::optional<VoiceCommand>> GetVoiceCommandAsync(std::stop_token token) override;
    Async::Task<std::optional<int>> ChooseAsync(VoiceQuestion question, std::stop_token token) override;
    Async::Task<std::optional<bool>> ConfirmAsync(VoiceQuestion question, std::stop_token token) override;
    void Say(const VoiceMessage& message) override { Print(message.text); }
    void SayFailure() override;
    void LaunchApplication(const QString& link) override;

private:
    void Print(QString line, const char* end = "\n") const;
    /// None at the end of the input.
    Async::Task<std::optional<QString>> ReadLineAsync(std::stop_token token);

    const QString sentence_;
    const int input_;
    std::FILE* const output_;
    QByteArray typed_;  ///< input that has not been returned yet
};

}  // namespace Platform
