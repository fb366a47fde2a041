#pragma once

#include <Foundation/Pages/NavigationPage.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

/// What a page was opened with, as it is kept over a restart: nothing, an item, or a text to search for.
struct NavigationParameterState {
    std::optional<TavuNet::TavuItemState> item;
    QString origin;  ///< see `TavuItemPageNavigationParams`
    std::optional<QString> text;

    void Members(TavuNet::Saved& saved);
};

/// None for what has no saved form: the page does not come back then.
std::optional<NavigationParameterState> ToState(const NavigationParameter& parameter);
/// None when nobody knows the server any more.
std::optional<NavigationParameter> ToNavigationParameter(const NavigationParameterState& state);

}  // namespace Tavu
