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

/// What a dialog asks. Each button stands for a value of `Outcome`.
template <class Outcome>
struct Question {
    const char* name;  ///< as the log has it: "PageLoadingErrorDialog"
    QString title;
    QString content;
    std::vector<std::pair<QString, Outcome>> commands;  ///< in their order
    Outcome defaultOutcome;                             ///< counts when it is closed without a button
    std::optional<Outcome> destructive = {};            ///< what cannot be taken back, shown as such
    std::stop_token meaning = {};                       ///< stops when there is nothing to ask any more
    bool isForAnybody = false;  ///< it tells nothing of the user, so it need not wait for his PIN
};

/// A question on its way to the user.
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
    int defaultCommand = 0;  ///< has the focus: what does no harm, else what helps
    int destructiveCommand = NoCommand;

    /// `NoCommand` after Escape or a press outside.
    Q_INVOKABLE void Answer(int command) { answer.Set(command); }

    const Async::Completion<int> answer;
    std::stop_token meaning;
    bool isForAnybody = false;
};

/// Asks the user, one question at a time. Of two that ask the same kind of thing the second waits for the first; a
/// third is not asked, and its default counts. The view shows `current`. Main thread, but for `AskAsync`.
class Dialogs : public BindableBase, public Platform::ProcessWide<Dialogs> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::MessageDialog* current READ Shown NOTIFY currentChanged)
    /// The window hides its pages. What is asked about them waits as long.
    Q_PROPERTY(bool isCovered MEMBER isCovered_ WRITE SetCovered)

public:
    MessageDialog* Shown() const { return shown_; }
    void SetCovered(bool isCovered);

    /// Any thread. A question that cannot be asked, or loses its meaning, has its default answer. One that is still
    /// open when the program ends is cancelled; nothing else fails.
    template <class Outcome>
    static Async::Task<Outcome> AskAsync(Question<Outcome> question) {
        if (!Async::Home::IsMain()) co_await Async::Enter{Async::Home::Main()};
        using TavuNet::CrashReportHelper, TavuNet::TavuEventLevel;
        TavuNet::Log(question.name)
            .Crumb(TavuEventLevel::Info, "Showing dialog (Title '{0}', Content '{1}')", question.title,
                   question.content);
        auto dialog = Async::Make<MessageDialog>();
        dialog->meaning = question.meaning;
        dialog->isForAnybody = question.isForAnybody;
        dialog->title = question.title;
        dialog->content = question.content;
        for (const auto& [label, outcome] : question.commands) {
            if (outcome == question.defaultOutcome) dialog->defaultCommand = int(dialog->commands.size());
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

    /// All questions have their default answers.
    void CloseAll();
    /// The same for those that are about the page on show. What has a meaning of its own ends with that.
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
    MessageDialog* shown_ = nullptr;  ///< the first of them that need not wait
    bool isCovered_ = false;
};

/// Tells the user something. Ends when he has read it, or `token` stops.
Async::Task<> ShowSimpleDialogAsync(QString title, QString content, std::stop_token token = {});
/// The same for whoever sits there, also while the account is locked.
Async::Task<> ShowNoticeAsync(QString title, QString content);

enum class SimpleYesNoDialogOutcome { Yes = 0, No = 1 };

Question<SimpleYesNoDialogOutcome> SimpleYesNoDialog(const QString& title, const QString& content);

}  // namespace Tavu
