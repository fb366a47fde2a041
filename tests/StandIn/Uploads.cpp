#include "Uploads.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

namespace StandIn {

namespace {

/// The album `title` in `around`, created when it is missing.
Item Album(Library& library, Item around, const QByteArray& title) {
    if (const Item album = around.find_child_by_attribute("Directory", "title", title.constData())) return album;
    Item album = around.append_child("Directory");
    Add(album, {{"type", "photoalbum"}, {"title", title}, {"added", "0"}});
    library.Complete(album);
    return album;
}

/// Adds an uploaded file to the library. The picture of a photo is saved in `folder`.
void Show(Library& library, const Uploads::File& file, const QString& folder) {
    Item around = library.Section(file.section);
    if (!around) return;
    for (const QByteArray& title : file.folder.split('/'))
        if (!title.isEmpty()) around = Album(library, around, title);
    const bool isPhoto = file.type == "13";
    Item item = around.append_child(isPhoto ? "Photo" : "Video");
    Add(item, {{"type", isPhoto ? "photo" : "clip"},
               {"title", QFileInfo(QString::fromUtf8(file.name)).completeBaseName().toUtf8()},
               {"added", "0"}});
    library.Complete(item);
    if (isPhoto) {
        const QByteArray key = Text(item, "ratingKey");
        QFile picture(folder + '/' + QString::fromLatin1(key));
        if (picture.open(QIODevice::WriteOnly)) picture.write(file.content);
        Add(item, {{"file", picture.fileName().toUtf8()}, {"thumb", "/library/parts/" + key + "00/file.jpeg"}});
    }
    library.Changed();
}

}  // namespace

std::vector<Uploads::File> Uploads::Files() const {
    const std::scoped_lock lock(mutex_);
    return files_;
}

HttpAnswer Uploads::Take(const HttpRequest& request, const std::function<void(const File&)>& received) {
    const Address address(request.target);
    const auto value = [&](const char* name) { return address.Value(name); };
    const std::scoped_lock lock(mutex_);
    auto file = std::ranges::find_if(files_, [&](const File& file) {
        return file.section == value("sectionID") && file.folder == value("subdirectory") &&
               file.name == value("filename") && file.createdAt == value("createdAt");
    });

    // "bytes */1000" asks how much has arrived, "bytes 100-999/1000" continues an upload; without a range the whole
    // file is sent.
    static const QRegularExpression form("^bytes (?:\\*|(\\d+)-\\d+)/(\\d+)$");
    const auto range = form.match(QString::fromLatin1(request.Header("Content-Range")));
    if (range.hasMatch() && range.captured(1).isEmpty()) {
        HttpAnswer answer{.status = 308};
        if (file != files_.end() && !file->content.isEmpty())
            answer.headers.emplace_back("Range", "0-" + Number(file->content.size() - 1));
        return answer;
    }
    if (file == files_.end())
        file = files_.insert(
            file, {value("sectionID"), value("subdirectory"), value("filename"), value("type"), value("createdAt")});
    const qint64 begin = range.captured(1).toLongLong();
    if (begin > file->content.size()) return {.status = 400};
    file->size = range.hasMatch() ? range.captured(2).toLongLong() : request.Header("Content-Length").toLongLong();
    file->content = file->content.first(begin) + request.body;
    if (file->IsWhole()) received(*file);
    return {.status = 201};
}

void ServeUploads(HttpServer& server, std::shared_ptr<Library> library, std::shared_ptr<Uploads> uploads) {
    const auto folder = std::make_shared<QTemporaryDir>();
    const auto take = [=](const HttpRequest& request) {
        return uploads->Take(request, [&](const Uploads::File& file) { Show(*library, file, folder->path()); });
    };
    server.On("POST /library/metadata", take);
    server.OnCutBody("POST /library/metadata", take);
}

}  // namespace StandIn
