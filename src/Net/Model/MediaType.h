#pragma once

namespace TavuNet {

enum class MediaType { Invalid = 0, Video = 1, Music = 2, Photo = 3, All = 4 };

}  // namespace TavuNet
