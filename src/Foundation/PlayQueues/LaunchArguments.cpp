#include "LaunchArguments.h"

#include <Net/Http/QueryString.h>
#include <Net/TavuException.h>

namespace Tavu {

using namespace TavuNet;

namespace {

const QString keyName = QStringLiteral("key");
const QString shuffleName = QStringLiteral("shuffle");
const QString offsetName = QStringLiteral("offset");
const QString primaryServerAddressName = QStringLiteral("primaryServerAddress");

const QString linkScheme = QStringLiteral("tavu:");
const QString launchContextName = QStringLiteral("LaunchContext");

}  // namespace

QString LaunchArguments::ToString() const {
    return QueryStringBuilder({{keyName, key},
                               {shuffleName, shuffle ? "1" : "0"},
                               {offsetName, QString::number(offset.count())},
                               {primaryServerAddressName, primaryServerAddress}})
        .ToString();
}

LaunchArguments LaunchArguments::FromString(const QString& text) {
    const auto query = ParseQueryString(text);
    bool isNumber = false;
    const int offset = query.Get(offsetName).toInt(&isNumber);
    if (!isNumber || offset < 0) throw TavuException("The offset is no number of milliseconds");
    return {.key = query.Get(keyName),
            .shuffle = query.Get(shuffleName) == "1",
            .offset = std::chrono::milliseconds(offset),
            .primaryServerAddress = query.Get(primaryServerAddressName)};
}

QString LaunchArguments::ToLink() const {
    return linkScheme + "play" + QueryStringBuilder({{launchContextName, ToString()}}).ToString();
}

bool LaunchArguments::IsLink(const QString& argument) {
    return argument.startsWith(linkScheme, Qt::CaseInsensitive);  // the desktop takes any case, too
}

LaunchArguments LaunchArguments::FromLink(const QString& link) {
    const auto query = ParseQueryString(link);
    if (!query.Has(launchContextName)) throw TavuException("The link has no LaunchContext");
    return FromString(query.Get(launchContextName));
}

}  // namespace Tavu
