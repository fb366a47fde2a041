#pragma once

#include <Net/Model/PropertyContainer.h>

#include <QUrl>

namespace TavuNet {

/// One connection of a device, as the account service lists it: `<Connection protocol="https" address="10.0.0.5"
/// port="32400" uri="https://attic.example:32400" local="1"/>`.
struct TavuNetworkConnection : PropertyContainer {
    using PropertyContainer::PropertyContainer;

    /// Invalid when the element has no address that we can use.
    QUrl Uri() const;
    /// The same device's address without encryption; invalid when there is none.
    QUrl FallbackInsecureUri() const;
    bool IsLocal() const { return GetBoolean("local"); }
    bool IsRelay() const { return GetBoolean("relay"); }
};

}  // namespace TavuNet
