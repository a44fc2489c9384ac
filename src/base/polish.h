#pragma once

#include <QString>
#include <QStringView>
#include <string_view>

/// Upper case of a to z and of ą ć ę ł ń ó ś ź ż; every other letter stays as it is, a German ä too.
QString PolishUpperCase(QStringView text);
QString PolishLowerCase(QStringView text);

/// Whether two texts are the same but for the case of their letters: the comparison for names of every sort.
bool samePolishText(QStringView a, QStringView b);

/// The order of the Polish alphabet (a ą b c ć ...), with signs and digits before the letters and foreign accents
/// beside their plain letter. Negative, 0 or positive; 0 only for identical texts, so it is a total order and fits an
/// index. Case insensitive: case decides only between texts that are otherwise the same. Case sensitive: A a Ą ą B b
/// ..., the first character that differs decides.
int comparePolish(QStringView a, QStringView b, Qt::CaseSensitivity sensitivity = Qt::CaseInsensitive);
/// The same over UTF-8, as databases hold it.
int comparePolish(std::string_view a, std::string_view b, Qt::CaseSensitivity sensitivity = Qt::CaseInsensitive);

/// Any of the nine small Polish letters; the capitals do not count.
bool HasPolishLetters(QStringView text);
