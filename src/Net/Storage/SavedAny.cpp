#include "SavedAny.h"

#include <map>
#include <mutex>

namespace TavuNet {

struct SavedAny::KnownTypes {
    std::mutex mutex;
    // Types that any dictionary may contain are registered from the start.
    std::map<std::string, const Type*> byName{
        {"string", &types<QString>}, {std::string(GetSavedTag<SavedDictionary>().name), &types<SavedDictionary>}};
};

SavedAny::KnownTypes& SavedAny::Known() {
    static KnownTypes known;
    return known;
}

void SavedAny::Register(const Type& type) {
    std::scoped_lock lock(Known().mutex);
    Known().byName.insert_or_assign(std::string(type.tag().name), &type);
}

const SavedAny::Type* SavedAny::Find(QStringView name) {
    std::scoped_lock lock(Known().mutex);
    const auto type = Known().byName.find(name.toString().toStdString());
    return type == Known().byName.end() ? nullptr : type->second;
}

}  // namespace TavuNet
