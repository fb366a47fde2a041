#pragma once

#include <QStringList>
#include <QUrl>

#include <optional>

/// Addresses and paths as servers write them, always as texts: QUrl would write some of their escapes anew. Any thread.
namespace TavuNet {

namespace UriSchemes {
inline constexpr char Http[] = "http";
inline constexpr char Https[] = "https";
inline constexpr char Tavu[] = "tavu";  ///< our own links
inline constexpr char Delimiter[] = "://";

bool IsHttpOrHttps(const QString& scheme);
}  // namespace UriSchemes

/// A complete address rather than a path on some server.
bool PathHasScheme(const QString& text);

/// Where `path`, found in a document that came from `base`, leads: an address leads where it says, a path that begins
/// with "/" from the root of the server, any other below the document.
QString CombinePaths(const QString& base, const QString& path);

/// An identifier that somebody else gave, as one name in a path, whatever is in it. Fails with a
/// `std::invalid_argument` for those that mean another place: "", "." and "..".
QString ToPathSegment(const QString& identifier);

/// A complete address as requests send it: as it was written, but for characters that no address may hold, which are
/// escaped, and letters and digits, which need no escapes. (QUrl on its own would escape all escapes anew for a single
/// stray "%".) Invalid for anything else.
QUrl ParseAddress(const QString& address);

/// The same for what a request line names: path and query. Of a complete address these are left.
QUrl ParseRequestTarget(const QString& target);

/// The text before the query.
QString StripQueryString(const QString& address);

/// Whether a server does something when it is merely asked for this, as for "/:/scrobble?key=7". Others may name lists,
/// items and pictures, but give no orders in the name of the user (`RequestRules.h`).
bool IsOrder(const QString& address);

/// The segments of a server's path, and the shapes that mean something to us.
class PathParser {
public:
    /// Takes a path that begins with "/"; any other has no segments.
    explicit PathParser(const QString& path);

    const QStringList& Segments() const { return segments_; }

    bool IsPlayQueuePath() const;
    /// 42 of "/library/metadata/42" and of all below it.
    std::optional<int> MetadataId() const;
    bool IsMetadataItemChildrenPath() const;

private:
    QStringList segments_;
};

}  // namespace TavuNet
