#pragma once

#include "Library.h"

#include <Support/HttpServer.h>

namespace StandIn {

using Attributes = std::vector<std::pair<const char*, QByteArray>>;  // empty values are left out

void Add(pugi::xml_node element, const Attributes& attributes);
QByteArray Number(qint64 number);

/// An empty container, the root of every document.
pugi::xml_node AppendContainer(pugi::xml_document& document, const Attributes& attributes = {});

/// Writes items as a server describes them: with parents, counts and media.
class ItemWriter {
public:
    enum Detail { Listed, Whole };  // a list leaves out streams and most of the cast

    explicit ItemWriter(const Address& address, Detail detail = Listed);  // reads its parameter "excludeFields"

    pugi::xml_node Write(pugi::xml_node parent, Item item) const;

private:
    QList<QByteArray> excluded_;
    Detail detail_;
};

HttpAnswer Answer(const pugi::xml_document& document);
/// The window of `items` that the request asks for.
HttpAnswer Answer(const HttpRequest& request, const Items& items, const Attributes& container = {});

}  // namespace StandIn
