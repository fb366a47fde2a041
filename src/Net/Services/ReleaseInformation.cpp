#include "ReleaseInformation.h"

#include <QStringList>

#include <stdexcept>

namespace TavuNet::ReleaseInformation {

namespace {

struct Release {
    QString hash;
    QString fullSemVer;
    QDate commitDate;
    QString preReleaseTag;
} release;

}  // namespace

void Initialize(const QString& hash, const QString& fullSemVer, QDate commitDate, const QString& preReleaseTag) {
    if (fullSemVer.isNull()) throw std::invalid_argument("fullSemVer");
    if (preReleaseTag.isNull()) throw std::invalid_argument("preReleaseTag");
    if (hash.isNull()) throw std::invalid_argument("hash");
    if (!release.hash.isNull()) throw std::logic_error("The release information is set already");
    release = {hash, fullSemVer, commitDate, preReleaseTag};
}

void InitializeFromText(const QString& lines) {
    const QStringList line = lines.split('\n');
    Initialize(line.value(0), line.value(2), QDate::fromString(line.value(1), QStringLiteral("yyyy-M-dd")),
               line.value(3));
}

QString Hash() { return release.hash; }
QDate CommitDate() { return release.commitDate; }
QString FullSemVer() { return release.fullSemVer; }
QString PreReleaseTag() { return release.preReleaseTag; }
bool IsBetaTest() { return release.preReleaseTag == QLatin1String("beta"); }

}  // namespace TavuNet::ReleaseInformation
