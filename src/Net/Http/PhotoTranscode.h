#pragma once

#include "TavuClient.h"

#include <Net/Model/MediaSettings.h>

/// Pictures in the size in which they are shown. Any thread.
namespace TavuNet {

enum class PhotoFit { Within = 0, Covering = 1 };

/// The address of `image` (a path on the client's server, or any address) scaled to `size`; the address of the original
/// when no server can scale it. Invalid when the picture has no valid address, or one that is a command to a server
/// (`IsCommand`).
QUrl GetPhotoTranscodeUri(const TavuClient& client, const MediaResolution& size, PhotoFit fit, const QString& image,
                          const std::optional<TranscodeFilterOptions>& filters = {});

/// The client whose server scales the pictures of `client`; null when there is none.
TavuClient::Pointer ChoosePhotoTranscodeClient(const TavuClient& client);

}  // namespace TavuNet
