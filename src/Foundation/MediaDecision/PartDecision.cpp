#include "PartDecision.h"

#include <Net/Model/TavuItem.h>

namespace Tavu {

PartDecision::PartDecision(std::shared_ptr<TavuNet::TavuPart> thePart, int index)
    : part(std::move(thePart)), media(part->Parent()), item(part->Item()), partIndex(index) {}

TavuNet::AskedTranscoder PartDecision::NeededTranscoder() const {
    return item->IsVideoItem() && !CanRemuxVideo() ? TavuNet::AskedTranscoder::FullVideo
                                                   : TavuNet::AskedTranscoder::Any;
}

}  // namespace Tavu
