#include "PageCommands.h"

namespace Tavu {

void PageCommands::Add(std::shared_ptr<Command> command, Place place) {
    Insert(int(In(place).size()), std::move(command), place);
}

void PageCommands::Insert(int index, std::shared_ptr<Command> command, Place place) {
    Commands& commands = commands_[std::size_t(place)];
    commands.insert(commands.begin() + index, std::move(command));
    emit changed();
}

QObjectList PageCommands::ToObjects(Place place) const {
    QObjectList objects;
    for (const auto& command : In(place)) objects << command.get();
    return objects;
}

}  // namespace Tavu
