#pragma once

#include "Documents.h"

#include <QUrl>

namespace StandIn {

/// The watch-later list ("queue") and the recommendations of friends ("recommendations"): clips of the library, whose
/// files are on the home's media server.
class AccountLists {
public:
    /// Adds a link to the queue. Every link is accepted, but only those with "film" in them have a video.
    int Add(const QByteArray& link);
    /// Answers for example "/tms/playlists/queue/unwatched": the list, and which of its entries.
    HttpAnswer List(const HttpRequest& request, const QByteArray& name, const QByteArray& view) const;
    HttpAnswer Describe(int id) const;
    void SetWatched(const QByteArray& link, bool isWatched);
    bool Remove(int id);

    QUrl pictures;  // base addresses of the clips' pictures and media files
    QUrl files;

private:
    struct Entry {
        int id;
        QByteArray list;
        QByteArray link;
        Item clip = {};  // null for a link to anything that is not in the library
        bool isWatched = false;

        bool HasVideo() const { return clip || link.contains("film"); }
    };
    void Write(pugi::xml_node list, const Entry& entry) const;

    std::vector<Entry> MakeEntries() const;

    const Library library_{0, 0};
    std::vector<Entry> entries_ = MakeEntries();
};

}  // namespace StandIn
