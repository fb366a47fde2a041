#include "TavuItem.h"

#include "TavuContainer.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>

#include <QDateTime>
#include <QFileInfo>

namespace TavuNet {

namespace {

bool IsSameServer(const std::shared_ptr<const TavuClient>& client, const std::shared_ptr<const TavuClient>& other) {
    if (client == other) return true;
    if (!client || !other || client->DeviceId() != other->DeviceId()) return false;
    return !client->DeviceId().isEmpty() || client->Address() == other->Address();
}

/// The type of a hub's entry, by the name of its element; none when the element is no entry.
std::optional<TavuHubItemType> GetHubItemType(std::string_view element) {
    using enum TavuHubItemType;
    for (const auto& [name, type] :
         {std::pair("Video", Video), std::pair("Directory", Directory), std::pair("Photo", Photo),
          std::pair("Track", Track), std::pair("Playlist", Playlist), std::pair("Hub", Hub)})
        if (element == name) return type;
    return std::nullopt;
}

QString GetTrackTitle(const TavuItem& item) {
    if (const QString track = item.Get("track"); !track.isEmpty()) return track;
    for (const auto& media : item.Media()) {
        for (const auto& part : media->Parts()) {
            // This is a path on the server, which may run on another operating system.
            const QString name = part->Get("file").replace('\\', '/').section('/', -1);
            if (!name.isEmpty()) return QFileInfo(name).completeBaseName();
        }
    }
    return {};
}

struct AudioFormat {
    const char* container = nullptr;
    const char* codec = nullptr;
};

/// One plug-in sends neither container nor codec, so they are derived from the file's ending.
AudioFormat GuessAudioFormat(const TavuItem& item) {
    if (!item.IsMusicItem() || item.containerProperties.Find("identifier") != "com.tavuapp.plugins.itunes") return {};
    const QString key = item.Get("key").toLower();
    if (key.endsWith(".mp3")) return {"mp3", "mp3"};
    if (!key.endsWith(".m4a") && !key.endsWith(".m4b")) return {};
    // Lossless files have the same endings, but more bytes per millisecond.
    const auto size = item.Get<qint64>("size");
    const auto duration = item.Get<qint64>("totalTime");
    return size > 0 && duration > 0 && size / duration <= 75 ? AudioFormat{"mp4", "aac"} : AudioFormat{};
}

void CompleteTrack(const TavuMedia& media, TavuPart& part) {
    const auto copy = [&](const char* from, PropertyContainer& to, const char* name) {
        if (const auto value = media.Find(from).value_or(std::string_view()); !value.empty()) to.Set(name, value);
    };
    if (!part.Has("container")) copy("container", part, "container");
    if (!part.Streams().empty()) return;
    const auto audio = std::make_shared<TavuStream>(TavuStreamType::Audio, true);
    copy("audioCodec", *audio, "codec");
    copy("audioChannels", *audio, "channels");
    copy("bitrate", *audio, "bitrate");
    copy("duration", *audio, "duration");
    part.AddStream(audio);
}

}  // namespace

TavuItem::TavuItem(const TavuContainer& container, TavuItemType type)
    : containerAddress(container.address), containerProperties(container), type_(type), client_(container.Client()) {}

TavuItem::TavuItem(const std::shared_ptr<const Document>& document, Document::Element element,
                   std::shared_ptr<const TavuClient> client, QString containerAddress,
                   PropertyContainer containerProperties)
    : TavuAddressableObject(document, element),
      containerAddress(std::move(containerAddress)),
      containerProperties(std::move(containerProperties)),
      type_(GetItemType(*document, element)),
      client_(std::move(client)) {
    if (type_ != TavuItemType::TrackItem) return;
    // Libraries of plug-ins use other names for some attributes.
    for (const auto& [theirs, ours] : {std::pair("artist", "grandparentTitle"), std::pair("album", "parentTitle"),
                                       std::pair("track", "title"), std::pair("totalTime", "duration")})
        if (const auto value = Find(theirs)) Set(ours, *value);
}

std::shared_ptr<TavuItem> TavuItem::ReadItem(Document::Element element) const {
    return std::make_shared<TavuItem>(SourceDocument(), element, client_, containerAddress, containerProperties);
}

void TavuItem::ToXml(XmlWriter& writer) const {
    const Children& children = LoadedChildren();
    writer.Start(GetElementName(type_));
    writer.Attributes(*this);
    for (const auto& media : children.media) media->ToXml(writer);
    for (const auto& thumb : children.thumbs) writer.Element("Thumb", thumb);
    for (const auto& location : children.locations) writer.Element("Location", location);
    for (const auto& tag : Tags()) writer.Element(tag.name, tag);
    for (const auto& connection : children.networkConnections) writer.Element("Connection", connection);
    writer.End();
}

bool TavuItem::operator==(const TavuItem& other) const {
    // Do not compare complete addresses: they change with the connection to the server and with its token.
    return this == &other || (isDetailedItem == other.isDetailedItem && Address() == other.Address() &&
                              IsSameServer(Client(), other.Client()));
}

std::shared_ptr<const TavuClient> TavuItem::Client() const {
    const auto latest = TavuServerManager::PublicationNumber();
    if (client_ && (!chosenClient_ || choice_ != latest)) {
        choice_ = latest;
        chosenClient_ = client_;  // `FromItem` calls this function, too, and needs the original client
        chosenClient_ = TavuClient::FromItem(*this);
    }
    return chosenClient_;
}

QString TavuItem::Address() const {
    const QString address = MakeFullPath(GetFirstOf({"path", "key"}));
    return address.isEmpty() ? address : ToFullUrl(address, addressParameters);
}

QString TavuItem::MakeFullPath(const QString& path) const {
    return path.isEmpty() ? path : CombinePaths(containerAddress, path);
}

QString TavuItem::MakeAbsoluteUrl(const QString& path) const {
    const QString address = CombinePaths(containerAddress, path);
    return Client() ? Client()->MakeAbsoluteUrl(address) : address;
}

void TavuItem::AddMedia(std::shared_ptr<TavuMedia> media) {
    media->parent_ = weak_from_this();
    LoadedChildren().media.push_back(std::move(media));
}

void TavuItem::ReplaceMedia(const TavuMedia& old, std::shared_ptr<TavuMedia> media) {
    media->parent_ = weak_from_this();
    std::ranges::replace(LoadedChildren().media, old.shared_from_this(), std::move(media));
}

const std::vector<TavuTag>& TavuItem::Tags() const {
    LoadedChildren();
    return tags_;
}

TavuItem::Children& TavuItem::LoadedChildren() const {
    if (!children_) {
        children_ = std::make_unique<Children>();
        // Even a const item gives access to children that can be changed, and that refer to their item as non-const.
        const_cast<TavuItem*>(this)->ReadChildren();
    }
    return *children_;
}

void TavuItem::ReadChildren() {
    if (const auto& document = SourceDocument())
        for (const auto child : document->Children(SourceElement())) ReadChild(document->Name(child), child);
    if (Type() == TavuItemType::Hub) AppendHubData();
    SynthesizeMedia();
}

/// Expects the grammar that `CheckContainer` has checked.
void TavuItem::ReadChild(std::string_view name, Document::Element element) {
    const auto& document = SourceDocument();
    if (name == "Media") AddMedia(TavuMedia::FromXml(document, element));
    else if (name == "Thumb") children_->thumbs.emplace_back(document, element);
    else if (name == "Location") children_->locations.emplace_back(document, element);
    else if (name == "Line") children_->lyricLines.emplace_back(document, element);
    else if (name == "Related") children_->related.emplace_back(*this, element);
    else if (name == "Extras") children_->extras.emplace(*this, element);
    else if (name == "OnDeck") children_->onDeck.emplace(document, element);
    else if (name == "Connection") children_->networkConnections.emplace_back(document, element);
    else if (const auto type = GetHubItemType(name)) children_->hubItems.push_back({ReadItem(element), {}, *type});
    else if (Type() != TavuItemType::Hub) tags_.emplace_back(document, element);
}

/// Stores in the entries of a hub which type of library they are from, since several types have clips.
void TavuItem::AppendHubData() {
    const auto libraryType = ParseEnum<MetadataType>(Find("type").value_or(std::string_view()));
    if (!libraryType) return;
    for (const TavuHubItem& entry : children_->hubItems) entry.item->Set("libraryType", static_cast<int>(*libraryType));
}

/// Creates the media, parts and streams that players need when a plug-in or simple server only names a file.
void TavuItem::SynthesizeMedia() {
    if (!SourceDocument()) return;  // an item that no server sent gets its media from the code that created it
    const bool namesFile = IsMusicItem() || IsPhotoItem() || Type() == TavuItemType::GenericVideoItem;
    if (children_->media.empty() && namesFile) {
        children_->isMediaSynthesized = true;
        const auto media = std::make_shared<TavuMedia>();
        const auto part = std::make_shared<TavuPart>();
        part->Set("key", Get("key"));
        if (const auto [container, codec] = GuessAudioFormat(*this); container) {
            media->Set("container", container);
            media->Set("audioCodec", codec);
            part->Set("container", container);
            part->Set("audioCodec", codec);
        }
        media->AddPart(part);
        AddMedia(media);
    }
    if (!IsMusicItem()) return;
    for (const auto& media : children_->media)
        for (const auto& part : media->Parts()) CompleteTrack(*media, *part);
}

TavuNet::MediaType TavuItem::MediaType() const {
    if (!IsMediaItem()) throw std::logic_error("The item is no media item");
    if (IsVideoItem()) return MediaType::Video;
    return IsMusicItem() ? MediaType::Music : MediaType::Photo;
}

bool TavuItem::IsLibraryItem() const { return containerProperties.Find("identifier") == LibraryIdentifier; }
bool TavuItem::IsMyTavuItem() const { return containerProperties.Find("identifier") == MyTavuIdentifier; }

bool TavuItem::IsChannelItem() const {
    return containerProperties.Has("identifier") && !IsLibraryItem() && !IsMyTavuItem();
}

bool TavuItem::IsFromKnownServer() const { return !Client()->DeviceId().isEmpty() || Client()->IsMyTavu(); }
bool TavuItem::IsItemFromSecondaryServer() const { return Client()->IsSecondaryServer(); }

bool TavuItem::IsLocalOrOwnedLibraryItem() const {
    return !LibrarySectionUuid().isEmpty() && Client()->IsLocalOrOwnedServer();
}

QString TavuItem::ServerName() const { return Client()->DeviceName(); }
QString TavuItem::ServerId() const { return Client()->DeviceId(); }

QString TavuItem::LibrarySectionUuid() const {
    if (const QString own = Get("librarySectionUUID"); !own.isEmpty()) return own;
    const QString ofContainer = containerProperties.Get("librarySectionUUID");
    return ofContainer.isEmpty() && IsLibrarySection() ? Get("uuid") : ofContainer;
}

QString TavuItem::GetTitle() const {
    if (const QString title = TavuAddressableObject::GetTitle(); !title.isEmpty()) return title;
    switch (Type()) {
        case TavuItemType::TrackItem: return GetTrackTitle(*this);
        case TavuItemType::SettingItem: return Get("id");
        case TavuItemType::GenreDirectory: return Get("genre");
        case TavuItemType::AlbumDirectory: return Get("album");
        default: return {};
    }
}

bool TavuItem::IsAccessible() const {
    return !IsLibraryItem() || std::ranges::any_of(Media(), [](const auto& media) { return media->IsAccessible(); });
}

bool TavuItem::IsAccessibilityKnown() const {
    return !IsLibraryItem() ||
           std::ranges::all_of(Media(), [](const auto& media) { return media->IsAccessibilityKnown(); });
}

QDate TavuItem::OriginallyAvailable() const {
    return QDate::fromString(Get("originallyAvailableAt").left(10), Qt::ISODate);
}

void TavuItem::SetViewCount(int count) {
    if (!count) return void(Delete("viewCount"));
    Set("viewCount", count);
    Set("viewStateUpdatedAt", QDateTime::currentSecsSinceEpoch());
}

void TavuItem::SetViewOffset(std::chrono::milliseconds offset) {
    if (offset == offset.zero()) return void(Delete("viewOffset"));
    Set("viewOffset", qint64(offset.count()));
    Set("viewStateUpdatedAt", QDateTime::currentSecsSinceEpoch());
}

std::optional<double> TavuItem::Rating() const {
    return Get<std::optional<double>>(Get("userRating").isEmpty() ? "rating" : "userRating");
}

void TavuItem::SetRating(std::optional<double> rating) {
    if (rating) Set("userRating", *rating);
    else Delete("userRating");
}

bool TavuItem::IsPersonalizableItem() const {
    if (IsMyTavuItem()) return true;
    if (!IsLibraryItem() || !Client()) return false;
    const auto client = Client();
    if (!client->IsMultiuserServer() && !client->IsLocalOrOwnedServer() && !client->IsHomeServer()) return false;
    return !client->IsSecondaryServer() || client->IsSelf();
}

bool TavuItem::CanMarkAsWatched() const {
    return IsPersonalizableItem() && IsLeaf() && (ViewCount() == 0 || ViewOffset().count() > 0);
}

bool TavuItem::CanMarkAsUnwatched() const {
    return IsPersonalizableItem() && IsLeaf() && ViewCount() > 0 && ViewOffset().count() == 0;
}

bool TavuItem::CanRate() const {
    return IsPersonalizableItem() && Client() && (Client()->IsMyTavu() || !Client()->IsSecondaryServer());
}

bool TavuItem::CanDelete() const {
    return IsMyTavuItem() || (Client() && IsLocalOrOwnedLibraryItem() && !Client()->IsSecondaryServer());
}

}  // namespace TavuNet
