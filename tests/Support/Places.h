#pragma once

#include <QString>

/// A file of this checkout, such as "tests/StandIn/library/photos/pier.jpg".
///
/// The compiler hears where the checkout lies for these two functions only. So all other objects are the same wherever
/// a checkout lies, and ccache has them for the next one.
QString SourceFile(const QString& path);

/// What the build has made, such as "src/App/tavu".
QString BuiltFile(const QString& path);

/// One of tests/Fixtures/.
inline QString Fixture(const QString& name) { return SourceFile("tests/Fixtures/" + name); }
