#pragma once

#include <QStringList>

#include <span>

namespace Tavu {

/// A container with the codecs that our player can play in it directly. The names are in lower case, as servers write
/// them.
struct DirectPlayProfile {
    QString container;
    QStringList videoCodecs;
    QStringList audioCodecs;
};

/// Any thread.
namespace DirectPlayProfiles {

std::span<const DirectPlayProfile> VideoProfiles();
std::span<const DirectPlayProfile> MusicProfiles();

}  // namespace DirectPlayProfiles
}  // namespace Tavu
