#pragma once

#include <QStringList>
#include <QUrl>

#include <optional>

/// Addresses and paths as servers write them, always as text, since QUrl would change some of their escapes. Any
/// thread.
namespace TavuNet {

namespace UriSchemes {
inline constexpr char Http[] = "http";
inline constexpr char Https[] = "https";
inline constexpr char Tavu[] = "tavu";  ///< our own links
inline constexpr char Delimiter[] = "://";

bool IsHttpOrHttps(const QString& scheme);
}  // namespace UriSchemes

/// Whether the text is a complete address rather than a path on some server.
bool PathHasScheme(const QString& text);

/// Resolves `path`, which stands in a document that came from `base`: a complete address stays as it is, a path that
/// begins with "/" starts at the root of the server, any other path below the document.
QString CombinePaths(const QString& base, const QString& path);

/// Escapes an identifier from outside so that it is exactly one segment of a path. Fails with a `std::invalid_argument`
/// for "", "." and "..", which would lead to another path.
QString ToPathSegment(const QString& identifier);

/// Parses a complete address and keeps it as it was written, except that forbidden characters are escaped and needless
/// escapes of letters and digits removed. (QUrl on its own would escape all escapes again because of a single stray
/// "%".) Invalid for anything else.
QUrl ParseAddress(const QString& address);

/// The same for the target of a request line, which is a path with a query. Those are also taken from a complete
/// address.
QUrl ParseRequestTarget(const QString& target);

/// The text before the query.
QString StripQueryString(const QString& address);

/// Whether a mere GET request for this address is a command to the server, as for "/:/scrobble?key=7". Other devices
/// may name lists, items and pictures to us, but must not make us send commands in the name of the user
/// (`RequestRules.h`).
bool IsCommand(const QString& address);

/// Splits a path on a server into segments, and recognises what kind of path it is.
class PathParser {
public:
    /// Takes a path that begins with "/"; any other has no segments.
    explicit PathParser(const QString& path);

    const QStringList& Segments() const { return segments_; }

    bool IsPlayQueuePath() const;
    /// 42 for "/library/metadata/42" and all paths below it.
    std::optional<int> MetadataId() const;
    bool IsMetadataItemChildrenPath() const;

private:
    QStringList segments_;
};

}  // namespace TavuNet
