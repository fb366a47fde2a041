#include "Instructions.h"

namespace StandIn {

void Instructions::Give(const QByteArray& instruction) {
    const Address address(instruction);
    const int times = address.Value("times").toInt();
    std::scoped_lock lock(mutex_);
    if (address.query.empty()) instructions_.erase(address.path);
    else instructions_[address.path] = {instruction, times ? times : std::numeric_limits<int>::max()};
}

Address Instructions::Take(const char* subject, const QByteArray& mediaId) {
    std::scoped_lock lock(mutex_);
    const auto found = instructions_.find(subject);
    if (found == instructions_.end()) return Address({});
    const Address instruction(found->second.first);
    const QByteArray about = instruction.Value("about");
    if (!about.isEmpty() && about != mediaId) return Address({});
    if (--found->second.second == 0) instructions_.erase(found);
    return instruction;
}

}  // namespace StandIn
