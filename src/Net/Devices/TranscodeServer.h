#pragma once

#include "TavuServer.h"

#include <Net/Model/MediaType.h>

/// Which server converts media for a player that cannot play them, or scales pictures. The one that has an item need
/// not be able to: this application's own server, for one, cannot convert films. Any thread.
namespace TavuNet {

class TavuClient;
class TavuItem;

enum class AskedTranscoder { Any, FullVideo };  ///< a full one does more than pack the streams anew

/// `client` is the one that the item came by, or null. Null when no server can do it.
std::shared_ptr<const TavuServer> ChooseServerForTranscode(const TavuItem& item, const TavuClient* client,
                                                           AskedTranscoder transcoder = AskedTranscoder::Any);
/// For pictures, which need no item.
std::shared_ptr<const TavuServer> ChooseServerForTranscode(MediaType mediaType, const TavuClient* client,
                                                           AskedTranscoder transcoder = AskedTranscoder::Any);

}  // namespace TavuNet
