#pragma once

#include <App/Controls/Command.h>

#include <array>
#include <functional>

namespace Tavu {

/// The commands of a page, or of one of its panes, in their order. A page with several panes exchanges the whole object
/// (see `PageChrome::SetCommands`). Main thread only.
class PageCommands : public Tavu::BindableBase {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QObjectList commands READ InBar NOTIFY changed)
    Q_PROPERTY(QObjectList narrowCommands READ InNarrowBar NOTIFY changed)
    Q_PROPERTY(QObjectList more READ BehindDots NOTIFY changed)
    Q_PROPERTY(QString subject READ Subject NOTIFY subjectChanged)

public:
    enum class Place {
        Bar,
        /// First in the bar of a narrow window. In a wide one, the page itself has buttons for them, such as "Play" on
        /// a film's.
        NarrowBar,
        /// In the menu behind the dots, for commands that are rarely needed.
        More
    };
    using Commands = std::vector<std::shared_ptr<Command>>;

    const Commands& In(Place place) const { return commands_[std::size_t(place)]; }
    /// Appends the command.
    void Add(std::shared_ptr<Command> command, Place place = Place::Bar);
    void Insert(int index, std::shared_ptr<Command> command, Place place = Place::Bar);

    /// What the commands are about when that is not the page, such as "3 of 20 selected".
    const QString& Subject() const { return subject_; }
    void SetSubject(const QString& subject) { SetProperty(subject_, subject, &PageCommands::subjectChanged); }

    /// Set this for commands that replace the page's own for a while, such as those for a selection: going back then
    /// calls this instead of leaving the page.
    std::function<void()> leave;

signals:
    void changed();
    void subjectChanged();
    /// Opens or closes the menu behind the dots.
    void moreToggled();

private:
    QObjectList InBar() const { return ToObjects(Place::Bar); }
    QObjectList InNarrowBar() const { return ToObjects(Place::NarrowBar); }
    QObjectList BehindDots() const { return ToObjects(Place::More); }
    QObjectList ToObjects(Place place) const;

    std::array<Commands, 3> commands_;
    QString subject_;
};

}  // namespace Tavu
