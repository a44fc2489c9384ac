#pragma once

#include <QVariant>

/// The name of a voivodeship by its stored number, "łódzkie" for 4; "" for null and outside 0 to 15.
QString voivodeshipName(const QVariant &number);
