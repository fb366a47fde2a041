#include "LocalLibraryRequestHelper.h"

#include "LocalMediaItems.h"

#include <Async/Together.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Listener/MimeType.h>
#include <Net/Listener/RangedAnswer.h>
#include <Net/Tracing/Log.h>
#include <Platform/Media/MediaFiles.h>
#include <Platform/Storage/Folders.h>

#include <QFileInfo>
#include <QRegularExpression>

#include <cmath>
#include <numeric>

namespace Tavu {

using namespace TavuNet;
using LocalMediaItems::Facts;

namespace {

constexpr Log libraryLog{"LocalLibraryRequestHelper"};

constexpr int thumbnailSize = 500;
/// Longer lists show only names, sizes and dates: opening all files, as for a slide show of all photos, would take too
/// long.
constexpr qsizetype mostFilesOpened = 1000;

template <std::size_t count>
bool EndsWithOneOf(std::string_view name, const std::string_view (&endings)[count]) {
    return std::ranges::any_of(endings, [name](std::string_view ending) {
        return name.size() > ending.size() &&
               qstrnicmp(name.data() + name.size() - ending.size(), ending.data(), ending.size()) == 0;
    });
}

bool IsCompatibleLocalPhoto(std::string_view name) {
    static constexpr std::string_view endings[] = {".jpg", ".jpeg", ".png", ".jpe"};
    return EndsWithOneOf(name, endings);
}
bool IsCompatibleLocalVideo(std::string_view name) {
    static constexpr std::string_view endings[] = {".mp4", ".m4v"};
    return EndsWithOneOf(name, endings);
}

std::shared_ptr<TavuContainer> CreateTavuContainer(const QString& path) {
    const auto container = std::make_shared<TavuContainer>(nullptr, TavuItemType::MediaContainer, path);
    container->SetLibraryContainer(true);
    container->Set("allowSync", false);
    return container;
}

/// Writes the XML on the thread pool.
Async::Task<TavuHttpAnswer> AnswerWith(std::shared_ptr<const TavuContainer> container) {
    return Async::RunInBackground([container] { return TavuHttpAnswer::FromContainer(*container); });
}

/// Clients send the first index and the size of the part that they want in the query or in a header.
int GetWindowValue(const TavuHttpRequest& request, const char* name) {
    const QString value = request.Query().Get(name);
    return LocalLibraryRequestHelper::ToInteger(value.isEmpty() ? QString::fromLatin1(request.headers.Get(name))
                                                                : value);
}

/// The folders also hold other files, which must not be served. Hidden files are not listed either.
bool IsInLibrary(const QString& file) {
    const auto contains = [&file](const QString& folder) {
        return !folder.isEmpty() && file.startsWith(folder + '/') && !file.mid(folder.size()).contains("/.");
    };
    const std::string name = file.toStdString();
    return (IsCompatibleLocalPhoto(name) || IsCompatibleLocalVideo(name)) &&
           (contains(Platform::PicturesFolder()) || contains(Platform::VideosFolder()));  // also has the camera folder
}

/// The file to which an address refers; empty when it is not in the library.
QString GetFileForPath(const QString& address) {
    static const QRegularExpression ratingKey("(?:^|/)(?:library/parts|localPhoto|localVideo)/([^/?]+)");
    const auto match = ratingKey.match(address);
    if (!match.hasMatch()) {
        libraryLog.Error("Could not parse url {0}", address);
        return {};
    }
    // Some clients escape the path twice. The first text that names a file counts, since a file name can look escaped,
    // too.
    QString path = match.captured(1);
    for (QString before; path != before;) {
        before = path;
        path = UnescapeDataString(path);
        const QFileInfo file(path.contains(QChar(0)) ? QString() : path);
        if (file.isAbsolute() && file.isFile() && IsInLibrary(file.canonicalFilePath()))
            return file.canonicalFilePath();
    }
    libraryLog.Error("File is not available: {0}", address);
    return {};
}

TavuHttpAnswer CreateThumbnailHttpResponse(const TavuHttpRequest& request, const QString& file, int size,
                                           Platform::ThumbnailFit fit) {
    try {
        const auto thumbnail = Platform::MakeThumbnail(QFile::encodeName(file), size, fit);
        return AnswerWithRange(request, ToDevice(thumbnail.file), thumbnail.mimeType);
    } catch (const std::exception&) {
        libraryLog.Failed(TavuEventLevel::Warning, "in CreateThumbnailHttpResponseAsync");
        return TavuHttpAnswer(404);
    }
}

bool IsPhotoLongerThan(int longest, const QString& file) {
    if (!MimeType::MimeTypeFromFilename(file).startsWith("image/")) return false;
    try {
        const QSize size = Platform::ReadPhotoFacts(file).size;
        return std::max(size.width(), size.height()) > longest;
    } catch (const std::exception&) {
        libraryLog.Failed("getting image properties for {0}", file);
        return false;
    }
}

QStringList SortNewestFirst(const QStringList& files) {
    std::vector<std::pair<qint64, qsizetype>> order;
    for (const QString& path : files) {
        const QDateTime created = GetCreationDate(QFileInfo(path));
        order.emplace_back(-created.toMSecsSinceEpoch(), order.size());
    }
    std::ranges::sort(order);
    QStringList sorted;
    for (const auto& [age, place] : order) sorted << files[place];
    return sorted;
}

/// Adds the user's rating, and for a video how often and how far it was watched.
void SetRatingAndView(TavuItem& item, const QString& file, LocalMediaStore& store) {
    const int rating = Platform::ReadRating(file);
    if (const int known = rating ? rating : store.FindRating(file)) item.Set("userRating", known);
    if (!item.IsVideoItem()) return;
    const auto view = store.FindView(file);
    item.SetViewCount(view.count);
    item.SetViewOffset(view.position);
}

QByteArray ToXml(const TavuItem& item) {
    XmlWriter writer;
    writer.Start("MediaContainer");
    item.ToXml(writer);
    writer.End();
    return writer.Text();
}

/// Creates the items in the order of the files. Those that have changed since they were stored are read again, with as
/// much detail as `facts` says.
TavuContainer::Items CreateItems(const QStringList& files, LocalMediaStore& store, Facts facts, std::stop_token token) {
    const TavuContainer container(nullptr, TavuItemType::MediaContainer, {});
    TavuContainer::Items items;
    std::vector<LocalMediaStore::Item> fresh;
    for (const QString& file : files) {
        if (token.stop_requested()) break;
        const LocalMediaStore::Version version(file);
        if (const QByteArray xml = store.FindItem(version); !xml.isEmpty()) {
            items.push_back(TavuContainer::FromXml(nullptr, {}, xml)->Children().front());
        } else {
            items.push_back(IsCompatibleLocalVideo(file.toStdString())
                                ? LocalMediaItems::CreateVideoItem(container, file, facts)
                                : LocalMediaItems::CreatePhotoItem(container, file, facts));
            if (facts != Facts::Name) fresh.push_back({version, ToXml(*items.back())});
        }
        SetRatingAndView(*items.back(), file, store);
    }
    store.KeepItems(fresh);
    return items;
}

}  // namespace

struct LocalLibraryRequestHelper::Section {
    QString key;
    QString title;
    const char* uuid;
    const char* type;
    TavuItemType kind;
    const char* scanner;
    QString (*folder)();
    MediaFolder::IsWanted isWanted;
};

/// In the order in which they are listed.
const std::array<LocalLibraryRequestHelper::Section, 3> LocalLibraryRequestHelper::sections{{
    {"1", "Local Photos", "Windows-Local-Photo-Library", "photo", TavuItemType::PhotoSection, "Tavu Photo Scanner",
     &Platform::PicturesFolder, &IsCompatibleLocalPhoto},
    {"3", "Camera Roll Videos", "Windows-Local-Camera-Roll-Library", "movie", TavuItemType::MovieSection,
     "Tavu Video Files Scanner", &Platform::CameraFolder, &IsCompatibleLocalVideo},
    {"2", "Local Videos", "Windows-Local-Video-Library", "movie", TavuItemType::MovieSection,
     "Tavu Video Files Scanner", &Platform::VideosFolder, &IsCompatibleLocalVideo},
}};

LocalLibraryRequestHelper::LocalLibraryRequestHelper(const Preferences& preferences)
    : preferences_(preferences),
      store_(std::make_shared<LocalMediaStore>(Platform::DataFolder() + "/LocalLibrary.db")) {}

int LocalLibraryRequestHelper::ToInteger(const QString& text) {
    bool isNumber = text.isEmpty();
    const int number = isNumber ? 0 : text.toInt(&isNumber);
    if (!isNumber) throw std::invalid_argument("This is no number: " + text.toStdString());
    return number;
}

Async::Task<TavuHttpAnswer> LocalLibraryRequestHelper::HandleFileRequestAsync(TavuHttpRequest request, QString path,
                                                                              std::stop_token token) {
    const QStringList segments = PathParser(path).Segments();
    const QString kind = preferences_.ShowLocalMedia() ? segments.value(1) : QString();
    if (kind == "sections") co_return co_await HandleLibrarySectionRequestAsync(request, segments, token);
    const bool isFile = kind == "metadata" || kind == "parts";
    if (isFile && AppLifetimeStatus::Current()->IsSuspending()) co_return TavuHttpAnswer(503);
    if (kind == "metadata") co_return co_await HandleLibraryMetadataRequestAsync(request, segments);
    if (kind == "parts") co_return co_await HandleLibraryPartsRequestAsync(request);
    libraryLog.Error("Not a server path: {0}", path);
    co_return TavuHttpAnswer(404);
}

/// "/library/sections/1/all" is a list of files; "/library/sections/1" has an entry that leads to it.
Async::Task<TavuHttpAnswer> LocalLibraryRequestHelper::HandleLibrarySectionRequestAsync(TavuHttpRequest request,
                                                                                        QStringList segments,
                                                                                        std::stop_token token) {
    const auto section = std::ranges::find(sections, segments.value(2), &Section::key);
    const QString list = segments.value(3);
    const QString path = '/' + segments.join('/');
    if (section != sections.end()) {
        if (list == "all" || list == "recentlyAdded")
            co_return co_await ListFilesAsync(request, std::size_t(section - sections.begin()), list != "all", token);
        const auto container = CreateTavuContainer(path);
        if (list == "onDeck" || list == "newest") co_return co_await AnswerWith(container);
        if (list.isEmpty()) {
            container->Set("title1", section->title);
            container->Set("viewGroup", section->type);
            const auto all = std::make_shared<TavuItem>(*container, section->kind);
            all->Set("allowSync", false);
            all->Set("key", "all");
            all->Set("type", section->type);
            container->Children().push_back(all);
            co_return co_await AnswerWith(container);
        }
    }
    libraryLog.Error("Not a server path: {0}", path);
    co_return TavuHttpAnswer(404);
}

Async::Task<TavuHttpAnswer> LocalLibraryRequestHelper::ListFilesAsync(TavuHttpRequest request, std::size_t section,
                                                                      bool isNewestFirst, std::stop_token token) {
    const int size = GetWindowValue(request, TavuHeaders::XTavuContainerSize);
    const int start = size > 0 ? std::max(0, GetWindowValue(request, TavuHeaders::XTavuContainerStart)) : 0;
    const int count = size == 0 ? std::numeric_limits<int>::max() : std::max(0, size);

    Found& found = found_[section];
    const auto scan = [section, before = found.folder] {
        const QByteArray folder = QFile::encodeName(sections[section].folder());
        return folder.isEmpty() ? nullptr : MediaFolder::Scan(folder, sections[section].isWanted, before);
    };
    const MediaFolder::Pointer folder = co_await Async::RunInBackground(scan);
    found.folder = folder;
    QStringList files;
    if (folder && !isNewestFirst) {
        files = folder->Files(start, count);
    } else if (folder) {
        QStringList newest = found.newest;
        if (found.newestOf != folder) {
            const auto sort = [folder] { return SortNewestFirst(folder->Files(0, folder->Count())); };
            newest = co_await Async::RunInBackground(sort);
            found.newest = newest;
            found.newestOf = folder;
        }
        files = newest.mid(start, count);
    }

    const auto container = CreateTavuContainer(SafeAbsolutePath(SafeToString(request.url)));
    container->Set("totalSize", folder ? folder->Count() : 0);
    container->Set("librarySectionID", sections[section].key);
    // Four tasks at a time, so that threads of the pool stay free for the window.
    const qsizetype share = std::max<qsizetype>(1, (files.size() + 3) / 4);
    const Facts facts = files.size() > mostFilesOpened ? Facts::Name : Facts::Media;
    std::vector<Async::Task<TavuContainer::Items>> parts;
    for (qsizetype place = 0; place < files.size(); place += share)
        parts.push_back(Async::RunInBackground([files = files.mid(place, share), store = store_, facts, token] {
            return CreateItems(files, *store, facts, token);
        }));
    co_await Async::All(parts);
    for (const auto& part : parts) {
        const auto items = part.Get();
        container->Children().insert(container->Children().end(), items.begin(), items.end());
    }
    co_return co_await AnswerWith(container);
}

/// "/library/metadata/localPhoto/…", and "/thumb" below it for the thumbnail.
Async::Task<TavuHttpAnswer> LocalLibraryRequestHelper::HandleLibraryMetadataRequestAsync(TavuHttpRequest request,
                                                                                         QStringList segments) {
    const QString prefix = segments.value(2);
    const bool isVideo = prefix == LocalMediaItems::LocalVideoRatingKeyPrefix;
    const QString path = '/' + segments.join('/');
    if (segments.size() < 4 || (!isVideo && prefix != LocalMediaItems::LocalPhotoRatingKeyPrefix)) {
        libraryLog.Error("Not a server path: {0}", path);
        co_return TavuHttpAnswer(404);
    }
    const auto answer = [request, path, isVideo, isThumbnail = segments.value(4) == "thumb", store = store_] {
        const QString file = GetFileForPath(path);
        if (file.isEmpty()) return TavuHttpAnswer(404);
        if (isThumbnail)
            return CreateThumbnailHttpResponse(request, file, thumbnailSize, Platform::ThumbnailFit::Covering);

        const auto container = CreateTavuContainer(path);
        const auto item = isVideo ? LocalMediaItems::CreateVideoItem(*container, file, Facts::Complete)
                                  : LocalMediaItems::CreatePhotoItem(*container, file, Facts::Complete);
        SetRatingAndView(*item, file, *store);
        container->Children().push_back(item);
        container->Set("librarySectionID", isVideo ? "2" : "1");
        container->Set("librarySectionTitle", isVideo ? "Local Videos" : "Local Photos");
        container->Set("nocache", true);
        container->Set("size", 1);
        return TavuHttpAnswer::FromContainer(*container);
    };
    co_return co_await Async::RunInBackground(answer);
}

/// "/library/parts/…": the file itself, or a smaller version of a large photo.
Async::Task<TavuHttpAnswer> LocalLibraryRequestHelper::HandleLibraryPartsRequestAsync(TavuHttpRequest request) {
    co_return co_await Async::RunInBackground([request] {
        const QString file = GetFileForPath(SafeToString(request.url));
        if (file.isEmpty()) return TavuHttpAnswer(404);
        const QString requestedEdge = request.Query().Get(LongestEdge);
        const int longest = requestedEdge.isEmpty() ? LargestPhoto : ToInteger(requestedEdge);
        return longest > 0 && IsPhotoLongerThan(longest, file)
                   ? CreateThumbnailHttpResponse(request, file, requestedEdge.isEmpty() ? ScaledPhotoSize : longest,
                                                 Platform::ThumbnailFit::Within)
                   : AnswerWithFile(request, file);
    });
}

Async::Task<TavuHttpAnswer> LocalLibraryRequestHelper::HandleRateRequestAsync(TavuHttpRequest request) {
    if (AppLifetimeStatus::Current()->IsSuspending()) co_return TavuHttpAnswer(503);
    const auto query = request.Query();
    const QString key = query.Get("key");
    const QString text = query.Get("rating");
    bool isNumber = text.isEmpty();
    const double rating = isNumber ? 0 : text.toDouble(&isNumber);
    if (!isNumber || !std::isfinite(rating)) throw std::invalid_argument("This is no rating: " + text.toStdString());
    const bool isOurs = key.contains("localPhoto/") || key.contains("localVideo/") || key.contains("library/parts/");
    if (query.Get("identifier").toStdString() != LibraryIdentifier || !isOurs) co_return TavuHttpAnswer(400);

    co_return co_await Async::RunInBackground(
        [key, rating = int(std::lround(std::clamp(rating, 0., 10.))), store = store_] {
            const QString file = GetFileForPath(key);
            if (file.isEmpty()) return TavuHttpAnswer(404);
            // When the rating was stored with the file, our own copy is removed: it must not come back when the file's
            // rating changes.
            const bool isBesideFile = Platform::WriteRating(file, rating);
            const bool isRemembered = store->KeepRating(file, isBesideFile ? 0 : rating);
            return TavuHttpAnswer(isBesideFile || isRemembered ? 200 : 500);
        });
}

Async::Task<TavuHttpAnswer> LocalLibraryRequestHelper::HandleViewRequestAsync(TavuHttpRequest request, QString path) {
    const auto query = request.Query();
    const QString key = query.Get("key");
    const std::chrono::milliseconds position(std::max(0, ToInteger(query.Get("time"))));
    if (query.Get("identifier").toStdString() != LibraryIdentifier || !key.contains("localVideo/"))
        co_return TavuHttpAnswer(400);
    co_return co_await Async::RunInBackground([=, store = store_] {
        const QString file = GetFileForPath(key);
        if (file.isEmpty()) return TavuHttpAnswer(404);
        LocalMediaStore::View view{.position = position};
        if (!path.startsWith("/:/unscrobble")) view.count = store->FindView(file).count;
        if (path.startsWith("/:/scrobble")) ++view.count;
        return TavuHttpAnswer(store->KeepView(file, view) ? 200 : 500);
    });
}

Async::Task<TavuContainer::Items> LocalLibraryRequestHelper::FindFilesAsync(
    std::function<bool(const QString& title)> isWanted, std::stop_token token) {
    if (!preferences_.ShowLocalMedia()) co_return TavuContainer::Items();
    co_return co_await Async::RunInBackground([isWanted, before = found_, store = store_, token] {
        QStringList files;
        for (std::size_t i = 0; i < sections.size(); ++i) {
            const QByteArray path = QFile::encodeName(sections[i].folder());
            if (path.isEmpty()) continue;
            const auto folder = MediaFolder::Scan(path, sections[i].isWanted, before[i].folder);
            // A photo is called like its file, while a video may contain a title of its own.
            for (const QString& file : folder->Files(0, folder->Count()))
                if (IsCompatibleLocalVideo(file.toStdString()) || isWanted(QFileInfo(file).completeBaseName()))
                    files << file;
        }
        files.removeDuplicates();  // a section may lie in the folder of another
        auto items = CreateItems(files, *store, files.size() > mostFilesOpened ? Facts::Name : Facts::Media, token);
        std::erase_if(items, [&](const auto& item) { return !isWanted(item->GetTitle()); });
        return items;
    });
}

Async::Task<> LocalLibraryRequestHelper::AppendLocalLibrariesAsync(std::shared_ptr<TavuContainer> container) {
    libraryLog.Debug("Examining local libraries for compatible content...");
    for (const Section& section : sections) {
        const auto hasFiles = [&section] {
            const QByteArray folder = QFile::encodeName(section.folder());
            return !folder.isEmpty() && MediaFolder::HasFiles(folder, section.isWanted);
        };
        if (!co_await Async::RunInBackground(hasFiles)) continue;
        libraryLog.Debug("Compatible files found, adding {0}", section.title);
        const auto entry = std::make_shared<TavuItem>(*container, TavuItemType::Directory);
        entry->Set("title", section.title);
        entry->Set("machineIdentifier", preferences_.DeviceUuid());
        entry->Set("uuid", section.uuid);
        entry->Set("key", section.key);
        entry->Set("type", section.type);
        entry->Set("allowSync", false);
        entry->Set("filters", false);
        entry->Set("agent", "com.tavuapp.agents.none");
        entry->Set("scanner", section.scanner);
        entry->Set("language", "xn");
        container->Children().push_back(entry);
    }
    libraryLog.Debug("Finished examining local libraries");
    container->Set("size", int(container->Children().size()));
}

}  // namespace Tavu
