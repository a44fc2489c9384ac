#include "own_settings.h"
#include <QCoreApplication>
#include <gmock/gmock.h>

int main(int argc, char **argv)
{
    testing::InitGoogleMock(&argc, argv);
    const OwnSettings settings;
    QCoreApplication app(argc, argv);
    return RUN_ALL_TESTS();
}
