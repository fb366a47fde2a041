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

void PageCommands::Remove(const Command& command) {
    const auto isIt = [&](const auto& other) { return other.get() == &command; };
    std::size_t removed = 0;
    for (Commands& commands : commands_) removed += std::erase_if(commands, isIt);
    if (removed) emit changed();
}

QObjectList PageCommands::ToObjects(Place place) const {
    QObjectList objects;
    for (const auto& command : In(place)) objects << command.get();
    return objects;
}

}  // namespace Tavu
