#pragma once

#include <Platform/Network/NetworkInformation.h>

#include <atomic>

/// Network information with the state that the test sets.
struct FakeNetwork : Platform::NetworkInformation {
    explicit FakeNetwork(Platform::NetworkState state = {}) : state(std::move(state)) {}

    std::optional<Platform::ConnectionProfile> InternetConnectionProfile() const override {
        return state.internetConnection;
    }
    QStringList HostNames() const override { return state.hostNames; }
    QList<Platform::Subnet> Subnets() const override { return state.subnets; }
    int LostAddresses() const override { return lostAddresses; }
    bool HasCellularAdapter() const override { return state.hasCellularAdapter; }

    Platform::NetworkState state;
    std::atomic<int> lostAddresses = 0;
};

/// Wi-Fi that may begin to cost money, such as the hotspot of a phone.
struct Hotspot : FakeNetwork {
    std::optional<Platform::ConnectionProfile> InternetConnectionProfile() const override {
        return Platform::ConnectionProfile{.interfaceType = Platform::InterfaceType::WiFi,
                                           .connectivity = Platform::ConnectivityLevel::InternetAccess,
                                           .isMetered = isMetered};
    }
    void SetMetered(bool value) {
        isMetered = value;
        emit networkStatusChanged();
    }

    std::atomic<bool> isMetered = false;
};
