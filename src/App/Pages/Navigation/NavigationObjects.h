#pragma once

#include <Foundation/Pages/NavigationPage.h>

#include <QString>

/// What pages are opened with, on its way to them. A frame only carries the key: where the user went is text, which is
/// saved and named in crash reports. Any thread.
namespace Tavu::NavigationObjects {

/// Returns the key.
QString Checkin(NavigationParameter parameter);
/// Hands it out once; empty for a key that nobody knows (any more).
NavigationParameter Checkout(const QString& key);

}  // namespace Tavu::NavigationObjects
