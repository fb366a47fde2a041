#pragma once

#include "Library.h"

#include <Support/HttpServer.h>

namespace StandIn {

/// A row of a page: the first items of an address, under a title.
struct Hub {
    QByteArray identifier, title, type, content;
};

void AddHub(Library& library, pugi::xml_node parent, const Hub& hub, int count);
/// Recommendations for people who like `item`.
std::vector<Hub> RelatedHubs(Item item);

void ServeHubs(HttpServer& server, std::shared_ptr<Library> library);

}  // namespace StandIn
