#include "DirectPlayProfiles.h"

namespace Tavu {

std::span<const DirectPlayProfile> DirectPlayProfiles::VideoProfiles() {
    static const QStringList inMp4{"mpeg4", "msmpeg4v2", "msmpeg4", "msmpeg4v3", "hevc",    "h264",
                                   "vc1",   "wmv1",      "wmv2",    "wmv3",      "dvvideo", "mjpeg"};
    static const DirectPlayProfile profiles[] = {
        {"mkv",
         {"mpeg4", "msmpeg4v2", "msmpeg4", "msmpeg4v3", "hevc", "h264", "vc1"},
         {"aac", "ac3", "eac3", "mp3", "flac", "pcm"}},
        {"mp4", inMp4, {"aac", "ac3", "eac3", "mp3"}},
        {"mov", inMp4, {"aac", "ac3", "eac3", "mp3", "pcm"}},
        {"mpegts", {"h264"}, {"aac", "ac3", "eac3", "mp3", "mp2", "pcm"}},
        {"asf", {"vc1", "wmv1", "wmv2", "wmv3"}, {"wmav2", "wmapro", "wmavoice"}},
        {"avi",
         {"mpeg4", "msmpeg4v2", "msmpeg4", "msmpeg4v3", "h264", "vc1", "wmv1", "wmv2", "wmv3", "dvvideo", "mjpeg"},
         {"mp3", "ac3", "eac3", "mp2", "pcm", "wmav2"}},
        {"dv", {"dvvideo"}, {"mp3", "ac3", "eac3", "mp2", "pcm"}},
    };
    return profiles;
}

std::span<const DirectPlayProfile> DirectPlayProfiles::MusicProfiles() {
    static const DirectPlayProfile profiles[] = {
        {"asf", {}, {"wmav1", "wmav2", "wmav3", "wmapro", "wmavoice", "wmalossless"}},
        {"mp4", {}, {"aac", "ac3", "eac3", "alac", "flac", "opus"}},
        {"mp3", {}, {"mp3"}},
        {"mp2", {}, {"mp1", "mp2"}},
        {"ac3", {}, {"ac3", "eac3"}},
        {"aac", {}, {"aac"}},
        {"flac", {}, {"flac"}},
        {"ogg", {}, {"vorbis", "opus", "flac", "speex"}},
        {"wav", {}, {"pcm"}},
        {"aiff", {}, {"pcm"}},
        {"wv", {}, {"wavpack"}},
        {"ape", {}, {"ape"}},
        {"tta", {}, {"tta"}},
    };
    return profiles;
}

}  // namespace Tavu
