#pragma once

#include <Foundation/Pages/NavigationPage.h>

#include <QString>

/// Keeps the parameters of pages that are about to open. A frame gets only the key, so that the history of pages is
/// plain text, which can be saved and named in crash reports. Thread-safe.
namespace Tavu::NavigationObjects {

/// Returns the key.
QString Checkin(NavigationParameter parameter);
/// Removes the parameter and returns it; empty for an unknown key.
NavigationParameter Checkout(const QString& key);

}  // namespace Tavu::NavigationObjects
