#include "base/voivodeship.h"

#include <QStringList>

QString voivodeshipName(const QVariant &number)
{
    static const QStringList names{"dolnośląskie",   "kujawsko-pomorskie",  "lubelskie",     "lubuskie",
                                   "łódzkie",        "małopolskie",         "mazowieckie",   "opolskie",
                                   "podkarpackie",   "podlaskie",           "pomorskie",     "śląskie",
                                   "świętokrzyskie", "warmińsko-mazurskie", "wielkopolskie", "zachodnio-pomorskie"};
    return number.isNull() ? QString() : names.value(number.toInt());
}
