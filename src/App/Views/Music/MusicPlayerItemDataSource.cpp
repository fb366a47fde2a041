#include "MusicPlayerItemDataSource.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Texts/DisplayTexts.h>

namespace Tavu {

MusicPlayerItemDataSource::MusicPlayerItemDataSource(std::shared_ptr<TavuNet::TavuItem> track)
    : TavuItemDataSource(std::move(track)) {
    lyrics_->Append(LyricDataSource::Of(Item()));
    if (HasLyrics()) activeLyric_ = (*lyrics_)[0];
}

QString MusicPlayerItemDataSource::Artist() const { return GetArtist(*Item()); }

QString MusicPlayerItemDataSource::GetImage(const std::shared_ptr<TavuNet::TavuItem>& track) {
    return track ? ToTranscodedImageSource(*track).Key() : QString();
}

void MusicPlayerItemDataSource::ChooseLyric(int row) {
    (*lyrics_)[row]->SetPosition(activeLyric_->Position());
    if (SetProperty(activeLyric_, (*lyrics_)[row], &MusicPlayerItemDataSource::activeLyricChanged)) RetrieveLyric();
}

void MusicPlayerItemDataSource::RetrieveLyric() {
    if (activeLyric_) activeLyric_->Retrieve();
}

}  // namespace Tavu
