#pragma once

#include "Documents.h"
#include "Studio.h"

#include <QImage>

namespace StandIn {

enum StreamType { Video = 1, Audio = 2, Subtitle = 3 };

/// Tells which versions of an item there are, of how many parts, and what is in them.
void AddMedia(pugi::xml_node element, Item item, ItemWriter::Detail detail);

/// One part of a version, in the words of the item's document: what the document says is what it plays.
class MediaPart {
public:
    MediaPart(const Library& library, const QByteArray& id);
    explicit operator bool() const { return bool(part_); }

    Item Owner() const { return item_; }
    pugi::xml_node Element() const { return part_; }
    pugi::xml_node Media() const { return part_.parent(); }
    pugi::xml_node Stream(StreamType type) const;  // the selected one
    std::chrono::seconds Duration() const;
    std::chrono::seconds Begin() const;  // in the whole film
    /// What its file shows.
    Footage AsFilmed() const;
    /// A small picture of it.
    QImage Preview(std::chrono::milliseconds time) const;

private:
    Item item_;
    pugi::xml_document document_;
    pugi::xml_node part_;
};

/// Where the picture of a film or photo lies.
QString PictureOf(Item item);

/// What people choose holds for one part or for all of them, by the place of the stream there.
void SelectStreams(Library& library, const MediaPart& part, const Address& choice);

void ServeFiles(HttpServer& server, std::shared_ptr<Library> library, std::shared_ptr<Studio> studio);

/// Each track has another.
int PitchOf(Item track);

/// So much of a tone, as mp3.
std::shared_ptr<HttpContent> Music(std::shared_ptr<Studio> studio, int pitch, int bitrate,
                                   std::chrono::milliseconds duration);

}  // namespace StandIn
