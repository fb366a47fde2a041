#pragma once

#include <QString>

namespace TavuNet {

/// What stands for a name where there is no picture: the first characters of its first and last word. "Jane van der
/// Berg" is "JB", "cher" is "c".
QString ToInitials(const QString& name);

/// "ViewOffset" is "viewOffset".
QString ToCamelCaseInvariant(const QString& text);

/// Hashes of the UTF-8 text, in upper-case hexadecimal digits.
QString ToSha1(const QString& text);
QString ToSha256(const QString& text);

}  // namespace TavuNet
