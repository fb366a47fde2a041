#include "TavuObject.h"

namespace TavuNet {

std::vector<TavuTag> TavuObject::GetTagsOfClass(std::string_view className) const {
    std::vector<TavuTag> found;
    std::ranges::copy_if(Tags(), std::back_inserter(found), [&](const TavuTag& tag) { return tag.name == className; });
    return found;
}

QString TavuObject::GetFirstTag(std::string_view className) const {
    const auto tag = std::ranges::find(Tags(), className, &TavuTag::name);
    return tag == Tags().end() ? QString() : tag->Value();
}

QString TavuAddressableObject::GetTitle() const {
    if (const QString title = GetFirstOf({"title", "titleSort", "name", "parentTitle"}); !title.isEmpty()) return title;
    QStringList titles{Get("title1"), Get("title2")};
    titles.removeAll(QString());
    return titles.join(" - ");
}

}  // namespace TavuNet
