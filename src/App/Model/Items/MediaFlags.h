#pragma once

#include <Net/Model/TavuItem.h>

#include <QStringList>

/// Badges: small pictures that a server has for "1080", "H.264" or the name of a studio. The functions return keys for
/// `Picture.source`.
namespace Tavu {

/// For an attribute of the item, like "studio"; empty when there is no such badge. `flag` is the server's name for the
/// badge, when that differs from the attribute's.
QString FlagForAttribute(const TavuNet::TavuItem& item, std::string_view attribute, std::string_view flag = {});

/// The badges for picture and sound of one version of an item.
QStringList ToMediaFlags(const TavuNet::TavuMedia& media);
/// The same with the values from `source`, such as the server's answer for a video that it transcodes.
QStringList ToMediaFlags(const TavuNet::TavuMedia& media, const TavuNet::PropertyContainer& source);
/// The same for the selected streams: the user may have chosen another audio stream than the default.
QStringList ToMediaFlagsBasedOnSelectedStreams(const TavuNet::TavuMedia& media);

}  // namespace Tavu
