#pragma once

#include <Net/Model/PropertyContainer.h>

namespace TavuNet {

/// One way to a device, as the account service lists it: `<Connection protocol="https" address="10.0.0.5" port="32400"
/// uri="https://attic.example:32400" local="1"/>`.
struct TavuNetworkConnection : PropertyContainer {
    using PropertyContainer::PropertyContainer;

    bool IsLocal() const { return GetBoolean("local"); }
    bool IsRelay() const { return GetBoolean("relay"); }
};

}  // namespace TavuNet
