#include "Places.h"

QString SourceFile(const QString& path) { return QStringLiteral(TAVU_SOURCES "/") + path; }

QString BuiltFile(const QString& path) { return QStringLiteral(TAVU_BUILD "/") + path; }
