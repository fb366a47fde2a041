#pragma once

#include "TavuClient.h"

#include <Net/Model/MediaSettings.h>

/// Pictures in the size in which they are shown. Any thread.
namespace TavuNet {

enum class PhotoFit { Within = 0, Covering = 1 };

/// The address of `image` (a path on the client's server, or any address) scaled to `size`; the picture as it is when
/// nobody can scale it. Invalid when there is no such address, and when a server would take it for an order.
QUrl GetPhotoTranscodeUri(const TavuClient& client, const MediaResolution& size, PhotoFit fit, const QString& image,
                          const std::optional<TranscodeFilterOptions>& filters = {});

/// The client whose server scales the pictures of `client`; null when there is none.
TavuClient::Pointer ChoosePhotoTranscodeClient(const TavuClient& client);

}  // namespace TavuNet
