#pragma once

#include <QDate>

/// Commit and version of this build. Set once at the start, before the first use; null until then. Any thread.
namespace TavuNet::ReleaseInformation {

/// Fails when a text is null, and when called a second time. The date is null when it is not known.
void Initialize(const QString& hash, const QString& fullSemVer, QDate commitDate, const QString& preReleaseTag);

/// The same from the four lines that the build writes: commit hash, commit date ("2017-03-05"), full semantic version,
/// pre-release tag (empty for a release).
void InitializeFromText(const QString& lines);

QString Hash();
QDate CommitDate();
QString FullSemVer();
QString PreReleaseTag();
bool IsBetaTest();

}  // namespace TavuNet::ReleaseInformation
