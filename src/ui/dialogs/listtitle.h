#pragma once

#include <QStringList>
#include <optional>

class QWidget;

/// How the list of a window is printed, as the user chose it.
struct ListPrint {
    QStringList title;
    bool withDate = false; ///< today's date stands above the title
    bool frames = false;
    bool portrait = true;

    QString header() const; ///< the HTML before the list
};

/// "WYDRUK LISTY": asks for it; nothing when the user doesn't print. With a `key` the title typed last under it comes
/// in place of the given one.
std::optional<ListPrint> askListPrint(ListPrint print, const QString &key, QWidget *parent);
