# Read whenever a package is made: each is newer than the one before, so that it is installed as an update.
string(TIMESTAMP now "%Y%m%d.%H%M%S" UTC)
string(APPEND CPACK_PACKAGE_VERSION "+${now}")
