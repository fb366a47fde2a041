#pragma once

#include "TavuServer.h"

#include <Net/Model/MediaType.h>

/// Chooses the server that converts media for a player that cannot play them, or scales pictures. The server that has
/// the item may be unable to: this application's own, for one, cannot convert films. Any thread.
namespace TavuNet {

class TavuClient;
class TavuItem;

enum class AskedTranscoder { Any, FullVideo };  ///< `FullVideo` excludes servers that can only remux

/// `client` is the one with which the item was loaded, or null. Null when no server can do it.
std::shared_ptr<const TavuServer> ChooseServerForTranscode(const TavuItem& item, const TavuClient* client,
                                                           AskedTranscoder transcoder = AskedTranscoder::Any);
/// For pictures, which need no item.
std::shared_ptr<const TavuServer> ChooseServerForTranscode(MediaType mediaType, const TavuClient* client,
                                                           AskedTranscoder transcoder = AskedTranscoder::Any);

}  // namespace TavuNet
