#pragma once

#include <App/Binding/BindableBase.h>
#include <Async/Completion.h>
#include <Async/Thread.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>
#include <Platform/Process/ProcessWide.h>

#include <deque>
#include <typeindex>

namespace Tavu {

/// A question for a dialog. Each button stands for a value of `Outcome`.
template <class Outcome>
struct Question {
    const char* name;  ///< in the log: "PageLoadingErrorDialog"
    QString title;
    QString content;
    std::vector<std::pair<QString, Outcome>> commands;  ///< the buttons, in their order
    /// The answer when the dialog is closed without a button, as by Escape. It must not start, delete or change
    /// anything.
    Outcome defaultOutcome;
    std::optional<Outcome> destructive = {};  ///< cannot be undone; its button is red
    /// The answer that most people want; its button has the focus. Without it, that of `defaultOutcome` has.
    std::optional<Outcome> suggested = {};
    std::stop_token token = {};  ///< closes the question when it has become pointless
    bool isForAnybody = false;   ///< contains nothing personal, so it need not wait until the account is unlocked
};

/// A question while it is shown or waits for its turn, and the answer.
class MessageDialog : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString content MEMBER content CONSTANT)
    Q_PROPERTY(QStringList commands MEMBER commands CONSTANT)
    Q_PROPERTY(int defaultCommand MEMBER defaultCommand CONSTANT)
    Q_PROPERTY(int destructiveCommand MEMBER destructiveCommand CONSTANT)

public:
    static constexpr int NoCommand = -1;

    QString title;
    QString content;
    QStringList commands;
    int defaultCommand = 0;  ///< the button with the focus: that of the suggested or default outcome, else the first
    int destructiveCommand = NoCommand;

    /// `command` is the index of the button; `NoCommand` after Escape.
    Q_INVOKABLE void Answer(int command) { answer.Set(command); }

    const Async::Completion<int> answer;
    std::stop_token token;
    bool isForAnybody = false;
};

/// Asks the user one question at a time. Of two questions with the same type of `Outcome`, the second waits for the
/// first; a third is not asked and gets its default answer. The view shows `current`. Main thread, but for `AskAsync`.
class Dialogs : public BindableBase, public Platform::ProcessWide<Dialogs> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::MessageDialog* current READ Shown NOTIFY currentChanged)
    /// True while the window hides its pages, as for a locked account. Only questions that are `isForAnybody` are shown
    /// then; the others wait.
    Q_PROPERTY(bool isCovered MEMBER isCovered_ WRITE SetCovered)

public:
    MessageDialog* Shown() const { return shown_; }
    void SetCovered(bool isCovered);

    /// Any thread. Returns the default outcome when the question cannot be asked, or when `token` stops. Fails only
    /// with a cancellation, when the program ends while the question is open.
    template <class Outcome>
    static Async::Task<Outcome> AskAsync(Question<Outcome> question) {
        if (!Async::Home::IsMain()) co_await Async::Enter{Async::Home::Main()};
        using TavuNet::CrashReportHelper, TavuNet::TavuEventLevel;
        TavuNet::Log(question.name)
            .Crumb(TavuEventLevel::Info, "Showing dialog (Title '{0}', Content '{1}')", question.title,
                   question.content);
        auto dialog = Async::Make<MessageDialog>();
        dialog->token = question.token;
        dialog->isForAnybody = question.isForAnybody;
        dialog->title = question.title;
        dialog->content = question.content;
        for (const auto& [label, outcome] : question.commands) {
            if (outcome == question.suggested.value_or(question.defaultOutcome))
                dialog->defaultCommand = int(dialog->commands.size());
            if (outcome == question.destructive) dialog->destructiveCommand = int(dialog->commands.size());
            dialog->commands << label;
        }
        Dialogs* dialogs = Current();
        const int command =
            dialogs ? co_await dialogs->ShowAsync(dialog, typeid(Outcome), question.name) : MessageDialog::NoCommand;
        const Outcome outcome = command == MessageDialog::NoCommand ? question.defaultOutcome
                                                                    : question.commands.at(std::size_t(command)).second;
        if constexpr (std::is_enum_v<Outcome>)
            TavuNet::Log(question.name).Crumb(TavuEventLevel::Info, "Responded '{0}'", TavuNet::EnumName(outcome));
        co_return outcome;
    }

    /// Closes all questions with their default answers, apart from those that are `isForAnybody`.
    void CloseAll();
    /// The same for questions about the current page. A question with a `token` stays until that stops.
    void CloseThoseOfPage();

signals:
    void currentChanged();

private:
    using Pointer = std::shared_ptr<MessageDialog>;

    Async::Task<int> ShowAsync(Pointer dialog, std::type_index kind, const char* name);
    void ShowNext();

    struct Kind {
        Pointer asked;
        Pointer waiting;
    };
    std::map<std::type_index, Kind> kinds_;
    std::deque<Pointer> queue_;
    MessageDialog* shown_ = nullptr;  ///< the first of `queue_` that need not wait
    bool isCovered_ = false;
};

/// Shows a message with an OK button. Ends when the user has closed it, or when `token` stops.
Async::Task<> ShowSimpleDialogAsync(QString title, QString content, std::stop_token token = {});
/// The same for a message that any person may read, also while the account is locked.
Async::Task<> ShowNoticeAsync(QString title, QString content);

enum class SimpleYesNoDialogOutcome { Yes = 0, No = 1 };

Question<SimpleYesNoDialogOutcome> SimpleYesNoDialog(const QString& title, const QString& content);

}  // namespace Tavu
