#pragma once

#include "SectionItems.h"

namespace Tavu {

/// Takes the media server at `address` for the primary one and opens what the address names
/// ("http://127.0.0.2:32400/library/sections/5/all"), else its first films.
Async::Task<std::shared_ptr<SectionItems>> OpenServerAsync(QString address, std::stop_token token);

/// The first films of the primary server.
Async::Task<std::shared_ptr<SectionItems>> OpenPrimaryServerAsync(std::stop_token token);

}  // namespace Tavu
