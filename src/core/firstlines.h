#pragma once

#include <QStringList>

/// Of a list that a message tells, so that its buttons stay on the screen; a longer one ends with how many they are.
QString firstLines(const QStringList &lines, int most = 20);
