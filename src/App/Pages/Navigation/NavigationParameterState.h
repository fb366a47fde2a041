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

/// None for a parameter without a saved form: the page cannot be opened again with it.
std::optional<NavigationParameterState> ToState(const NavigationParameter& parameter);
/// None when the server of the item is not known any more.
std::optional<NavigationParameter> ToNavigationParameter(const NavigationParameterState& state);

}  // namespace Tavu
