#pragma once

namespace Platform {

/// Base of a QObject whose listeners are independent of each other: an exception in one of them is reported as a
/// failure that nobody awaited, and the others still receive the signal. Qt alone would leave them out.
///
///     class EventManager : public QObject, public Platform::Announcer {
class Announcer {
public:
    Announcer() = default;
    virtual ~Announcer();
};

}  // namespace Platform
