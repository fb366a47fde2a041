#pragma once

#include "Saved.h"

#include <QVersionNumber>

namespace TavuNet::SavedValues {

/// A version number in the form in which it is saved.
struct Version {
    Version() = default;
    explicit Version(const QVersionNumber& version)
        : build(version.segmentAt(2)),
          major(version.segmentAt(0)),
          minor(version.segmentAt(1)),
          revision(version.segmentAt(3)) {}

    QVersionNumber Get() const { return {major, minor, build, revision}; }

    void Members(Saved& saved) {
        saved("_Build", build);
        saved("_Major", major);
        saved("_Minor", minor);
        saved("_Revision", revision);
    }

    int build = 0;
    int major = 0;
    int minor = 0;
    int revision = 0;
};

}  // namespace TavuNet::SavedValues
