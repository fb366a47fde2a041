#pragma once

#include <QStringList>

#include <span>

namespace Tavu {

/// A family of files that our player takes as they are. Servers write these names in lower case.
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
