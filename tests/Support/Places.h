#pragma once

#include <QString>

/// A file of this checkout, such as "tests/StandIn/library/photos/pier.jpg".
///
/// Only these two functions are compiled with the path of the checkout. All other objects are the same in every
/// checkout, so that ccache can share them.
QString SourceFile(const QString& path);

/// What the build has made, such as "src/App/tavu".
QString BuiltFile(const QString& path);

/// A file in tests/Fixtures/.
inline QString Fixture(const QString& name) { return SourceFile("tests/Fixtures/" + name); }
