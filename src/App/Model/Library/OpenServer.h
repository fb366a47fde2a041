#pragma once

#include "SectionItems.h"

namespace Tavu {

/// Takes the media server at `address` for the primary one, until servers are found by themselves, and opens what the
/// address names ("http://127.0.0.2:32400/library/sections/5/all"), else its first films.
Async::Task<std::shared_ptr<SectionItems>> OpenServerAsync(QString address, std::stop_token token);

}  // namespace Tavu
