#pragma once

#include <QString>

namespace TavuNet {

/// The initials of a person without a picture: the first characters of the first and last word. "Jane van der Berg"
/// becomes "JB", "cher" becomes "c".
QString ToInitials(const QString& name);

/// "ViewOffset" becomes "viewOffset".
QString ToCamelCaseInvariant(const QString& text);

/// Whether the text takes more than `size` bytes in UTF-8, as names of files may not.
bool IsLongerInUtf8(const QString& text, qsizetype size);

/// Hashes of the UTF-8 text, in upper-case hexadecimal digits.
QString ToSha1(const QString& text);
QString ToSha256(const QString& text);

}  // namespace TavuNet
