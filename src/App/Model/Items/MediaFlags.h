#pragma once

#include <Net/Model/TavuItem.h>

#include <QStringList>

/// Badges: small pictures that a server has for "1080", "H.264" or the name of a studio. They come as `Picture.source`
/// takes them.
namespace Tavu {

/// For an attribute of the item, like "studio"; empty when there is no such badge. `flag` is what the server calls it,
/// when that is another name.
QString FlagForAttribute(const TavuNet::TavuItem& item, std::string_view attribute, std::string_view flag = {});

/// Picture and sound of one version of an item.
QStringList ToMediaFlags(const TavuNet::TavuMedia& media);
/// The same, with the values that `source` has, as the server's answer for a video that it converts.
QStringList ToMediaFlags(const TavuNet::TavuMedia& media, const TavuNet::PropertyContainer& source);
/// Of what is played: people may have chosen another sound than the usual.
QStringList ToMediaFlagsBasedOnSelectedStreams(const TavuNet::TavuMedia& media);

}  // namespace Tavu
