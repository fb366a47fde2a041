#pragma once

#include "Documents.h"

#include <QUrl>

namespace StandIn {

/// What users put aside to watch it later ("queue"), and what friends recommend to them ("recommendations"): clips of
/// the library, whose files the home's media server has.
class AccountLists {
public:
    /// Puts a link aside. Every link is taken, but only those with "film" in them have a video.
    int Add(const QByteArray& link);
    /// "queue/unwatched"
    HttpAnswer List(const HttpRequest& request, const QByteArray& name, const QByteArray& view) const;
    HttpAnswer Describe(int id) const;
    void SetWatched(const QByteArray& link, bool isWatched);
    bool Remove(int id);

    QUrl pictures;  // where both are
    QUrl files;

private:
    struct Entry {
        int id;
        QByteArray list;
        QByteArray link;
        Item clip = {};  // null for what somebody has put aside
        bool isWatched = false;

        bool HasVideo() const { return clip || link.contains("film"); }
    };
    void Write(pugi::xml_node list, const Entry& entry) const;

    std::vector<Entry> MakeEntries() const;

    const Library library_{0, 0};
    std::vector<Entry> entries_ = MakeEntries();
};

}  // namespace StandIn
