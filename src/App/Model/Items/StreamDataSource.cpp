#include "StreamDataSource.h"

#include <Foundation/Texts/DisplayTexts.h>

namespace Tavu {

using TavuNet::TavuStream;

StreamDataSource::StreamDataSource(const TavuStream& stream)
    : id_(stream.Id()),
      language_(stream.Get("language").isEmpty() ? tr("Unknown") : stream.Get("language")),
      title_(stream.Get("title").simplified()) {}

QString StreamDataSource::FormattedTitle() const {
    const QString description = Description();
    if (!isAmbiguous_ || description.contains(title_, Qt::CaseInsensitive)) return description;
    return QStringLiteral("%1 · %2").arg(description, title_);
}

bool StreamDataSource::operator==(const StreamDataSource& other) const {
    return metaObject() == other.metaObject() && id_ == other.id_ && language_ == other.language_ &&
           Form() == other.Form();
}

AudioStreamDataSource::AudioStreamDataSource(const TavuStream& stream)
    : StreamDataSource(stream), codec_(stream.Get("codec")), channels_(stream.Get<int>("channels")) {}

QString AudioStreamDataSource::Description() const {
    QStringList form{ToFriendlyCodecName(codec_)};
    if (channels_ == 2) form.append(tr("Stereo"));
    if (channels_ == 6) form.append("5.1");
    form.removeAll(QString());
    return form.isEmpty() ? Language() : QStringLiteral("%1 (%2)").arg(Language(), form.join(' '));
}

SubtitleStreamDataSource::SubtitleStreamDataSource(const TavuStream& stream)
    : StreamDataSource(stream), format_(stream.SubtitleFormat()), isForced_(stream.IsForced()) {}

QString SubtitleStreamDataSource::Description() const {
    if (Id() == TavuStream::NoStreamId) return tr("None");
    QString form = ToFriendlyCodecName(format_);
    if (isForced_) form = tr("%1 Forced").arg(form).trimmed();
    return form.isEmpty() ? Language() : QStringLiteral("%1 (%2)").arg(Language(), form);
}

}  // namespace Tavu
