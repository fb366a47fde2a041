#pragma once

#include <Net/Model/TavuItem.h>

/// In which languages the user wants each show, by the last choice for any of its episodes. Servers remember that
/// themselves; this is for synced episodes without their server, until the application ends. Any thread.
namespace Tavu {

/// The best stream in this language; null without one. Looks only in the first file, whose streams stand for those of
/// the others.
std::shared_ptr<TavuNet::TavuStream> FindBestStream(const TavuNet::TavuMedia& media, TavuNet::TavuStreamType type,
                                                    const QString& language);

/// Remembers the language of the stream that the user has just selected in `media`, a version of `item`.
void RememberShowLanguage(const TavuNet::TavuItem& item, const TavuNet::TavuMedia& media, TavuNet::TavuStreamType type);
/// Selects streams in the remembered languages. Leaves the selection as it is where there are none.
void ApplyShowLanguages(const TavuNet::TavuItem& copy);

}  // namespace Tavu
