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

/// One of several things to choose from.
struct VoiceTile {
    QString title;
    QString firstLine = {};
    QString secondLine = {};
};

struct VoiceQuestion {
    VoiceMessage message;
    VoiceMessage repeatMessage;  ///< after an answer that makes no sense
    QList<VoiceTile> tiles = {};
};

/// Between a user who speaks and the program that carries out his command. Main thread.
class VoiceAssistant : public Async::Object {
public:
    virtual ~VoiceAssistant() = default;

    /// None when our program has no such command, which the user then knows.
    virtual Async::Task<std::optional<VoiceCommand>> GetVoiceCommandAsync(std::stop_token token) = 0;
    /// The place of the tile that the user wants; none when he leaves without an answer.
    virtual Async::Task<std::optional<int>> ChooseAsync(VoiceQuestion question, std::stop_token token) = 0;
    virtual Async::Task<std::optional<bool>> ConfirmAsync(VoiceQuestion question, std::stop_token token) = 0;
    virtual void Say(const VoiceMessage& message) = 0;
    /// When the program has no words for what went wrong.
    virtual void SayFailure() = 0;
    /// Opens a link with the program that has a window. Fails with a std::runtime_error when that cannot be started.
    virtual void LaunchApplication(const QString& link) = 0;
};

/// Linux has none, so this one reads and writes.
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
    QByteArray typed_;  ///< and not yet read
};

}  // namespace Platform
