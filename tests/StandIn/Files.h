#pragma once

#include "Documents.h"
#include "Studio.h"

#include <QImage>

namespace StandIn {

enum StreamType { Video = 1, Audio = 2, Subtitle = 3 };

/// Appends the <Media> elements of an item: its versions with their parts, and in a whole document their streams.
void AddMedia(pugi::xml_node element, Item item, ItemWriter::Detail detail);

/// One file of an item. It is described by the item's own document, so that what plays is what the document says.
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
    /// The pictures, sounds and subtitles of the file.
    Footage AsFilmed() const;
    /// The same with a small picture, as the server converts it for devices that sync.
    Footage AsConverted() const;
    /// A small picture of the film at this time.
    QImage Preview(std::chrono::milliseconds time) const;

private:
    Item item_;
    pugi::xml_document document_;
    pugi::xml_node part_;
};

/// The bytes of a file with this footage.
qint64 FilmSize(const Footage& footage, std::chrono::seconds duration);

/// The path of the picture of a film or photo.
QString PictureOf(Item item);

/// Stores the streams that a user has selected, for this part or for all parts. In the others it is the stream with the
/// same index.
void SelectStreams(Library& library, const MediaPart& part, const Address& choice);

void ServeFiles(HttpServer& server, std::shared_ptr<Library> library, std::shared_ptr<Studio> studio);

/// The pitch of a track's tone, so that tests can tell tracks apart.
int PitchOf(Item track);

/// An mp3 file of one tone that lasts for `duration`.
std::shared_ptr<HttpContent> Music(std::shared_ptr<Studio> studio, int pitch, int bitrate,
                                   std::chrono::milliseconds duration);

}  // namespace StandIn
