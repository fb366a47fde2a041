#pragma once

namespace Platform {

/// A QObject that many listen to who do not know each other: what one of them throws is reported as a failure that
/// nobody awaited, and the others hear of the signal all the same. Qt would tell none of them.
///
///     class EventManager : public QObject, public Platform::Announcer {
class Announcer {
public:
    Announcer() = default;
    virtual ~Announcer();
};

}  // namespace Platform
