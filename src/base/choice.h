#pragma once

#include <QList>
#include <QString>

/// One line of a list to choose from: what is stored, and how it is called.
struct Choice {
    int code;
    QString name;

    bool operator==(const Choice &) const = default;
};
using Choices = QList<Choice>;

inline bool isOffered(const Choices &choices, int code)
{
    return std::ranges::any_of(choices, [code](const Choice &choice) { return choice.code == code; });
}
