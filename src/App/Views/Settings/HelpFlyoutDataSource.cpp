#include "HelpFlyoutDataSource.h"

#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Services/ReleaseInformation.h>

#include <QLocale>
#include <QSysInfo>

namespace Tavu {

namespace Release = TavuNet::ReleaseInformation;

QString HelpFlyoutDataSource::Version() const {
    QString version = Release::FullSemVer();
    if (!Release::Hash().isEmpty()) version += '-' + Release::Hash().left(8);
    if (Release::CommitDate().isValid())
        version += QStringLiteral(" (%1)").arg(QLocale().toString(Release::CommitDate(), QLocale::ShortFormat));
    return version;
}

QString HelpFlyoutDataSource::Architecture() const {
    return tr("Architecture: %1").arg(ToArchitectureString(QSysInfo::buildCpuArchitecture()));
}

QString HelpFlyoutDataSource::Copyright() const { return tr("© The Tavu developers."); }

}  // namespace Tavu
