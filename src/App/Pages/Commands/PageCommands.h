#pragma once

#include <App/Controls/Command.h>

#include <array>
#include <functional>

namespace Tavu {

/// The commands of a page in their order, or of one of its panes: a page that has several exchanges them as a whole
/// (see `PageWishes::SetCommands`). Main thread only.
class PageCommands : public Tavu::BindableBase {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QObjectList commands READ InBar NOTIFY changed)
    Q_PROPERTY(QObjectList narrowCommands READ InNarrowBar NOTIFY changed)
    Q_PROPERTY(QObjectList more READ BehindDots NOTIFY changed)

public:
    enum class Place {
        Bar,
        /// First in the bar of a narrow window. In others they are buttons on the page itself, as "Play" on a film's.
        NarrowBar,
        /// Behind the dots, for what is needed rarely.
        More
    };
    using Commands = std::vector<std::shared_ptr<Command>>;

    const Commands& In(Place place) const { return commands_[std::size_t(place)]; }
    /// Behind those that are there.
    void Add(std::shared_ptr<Command> command, Place place = Place::Bar);
    void Insert(int index, std::shared_ptr<Command> command, Place place = Place::Bar);

    /// Optional, for those that stand in the place of a page's own for a while: the way back ends that first.
    std::function<void()> leave;

signals:
    void changed();
    /// What is behind the dots is to be shown, or no longer.
    void moreToggled();

private:
    QObjectList InBar() const { return ToObjects(Place::Bar); }
    QObjectList InNarrowBar() const { return ToObjects(Place::NarrowBar); }
    QObjectList BehindDots() const { return ToObjects(Place::More); }
    QObjectList ToObjects(Place place) const;

    std::array<Commands, 3> commands_;
};

}  // namespace Tavu
