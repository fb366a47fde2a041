#include "NavigationParameterState.h"

#include <Foundation/Pages/NavigateByItem.h>

namespace Tavu {

void NavigationParameterState::Members(TavuNet::Saved& saved) {
    saved("Item", item);
    saved("Origin", origin);
    saved("Text", text);
}

std::optional<NavigationParameterState> ToState(const NavigationParameter& parameter) {
    if (!parameter.has_value()) return NavigationParameterState();
    if (const auto* text = std::any_cast<QString>(&parameter)) return NavigationParameterState{.text = *text};
    const auto item = GetItem(parameter);
    if (!item) return {};
    return NavigationParameterState{ToState(*item), GetOrigin(parameter)};
}

std::optional<NavigationParameter> ToNavigationParameter(const NavigationParameterState& state) {
    if (state.text) return NavigationParameter(*state.text);
    if (!state.item) return NavigationParameter();
    auto item = ToItem(*state.item);
    if (!item) return {};
    if (state.origin.isNull()) return NavigationParameter(std::move(item));
    return NavigationParameter(TavuItemPageNavigationParams{std::move(item), state.origin});
}

}  // namespace Tavu
