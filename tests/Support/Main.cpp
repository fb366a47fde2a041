#include "RunTests.h"

int main(int argc, char** argv) { return RunTests<QCoreApplication>(argc, argv); }
