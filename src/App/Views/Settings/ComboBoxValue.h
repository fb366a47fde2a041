#pragma once

#include <QStringList>

#include <algorithm>
#include <vector>

namespace Tavu {

/// One choice of a setting: the title that the user sees, and the value that is stored. The control knows only titles
/// and indices.
template <class T>
struct ComboBoxValue {
    QString title;
    T value;
};

template <class T>
QStringList ToTitles(const std::vector<ComboBoxValue<T>>& choices) {
    QStringList titles;
    std::ranges::transform(choices, std::back_inserter(titles), &ComboBoxValue<T>::title);
    return titles;
}

/// -1 when `value` is none of the choices.
template <class T>
int IndexOf(const std::vector<ComboBoxValue<T>>& choices, const std::type_identity_t<T>& value) {
    const auto found = std::ranges::find(choices, value, &ComboBoxValue<T>::value);
    return found == choices.end() ? -1 : int(found - choices.begin());
}

}  // namespace Tavu
