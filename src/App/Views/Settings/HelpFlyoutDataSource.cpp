#include "HelpFlyoutDataSource.h"

#include <Foundation/Texts/DisplayTexts.h>
#include <Foundation/Texts/HelpPages.h>
#include <Net/Services/ReleaseInformation.h>

#include <QFile>
#include <QLocale>
#include <QSysInfo>

namespace Tavu {

namespace Release = TavuNet::ReleaseInformation;

HelpFlyoutDataSource::HelpFlyoutDataSource()
    : SettingsFlyoutDataSourceBase(PreferencesPageSection::Help, tr("Help"), "question-circle") {}

QString HelpFlyoutDataSource::Version() {
    QString version = Release::FullSemVer();
    if (!Release::Hash().isEmpty()) version += '-' + Release::Hash().left(8);
    if (Release::CommitDate().isValid())
        version += QStringLiteral(" (%1)").arg(QLocale().toString(Release::CommitDate(), QLocale::ShortFormat));
    return version;
}

QString HelpFlyoutDataSource::Architecture() {
    return tr("Architecture: %1").arg(ToArchitectureString(QSysInfo::buildCpuArchitecture()));
}

QString HelpFlyoutDataSource::Copyright() { return tr("© The Tavu developers."); }

QString HelpFlyoutDataSource::Notices() {
    QFile file(":/qt/qml/Tavu/App/Views/Settings/Notices.txt");
    file.open(QIODevice::ReadOnly);
    return QString::fromUtf8(file.readAll());
}

QString HelpFlyoutDataSource::FeedbackPage() { return helpPages.feedback.toString(); }

}  // namespace Tavu
