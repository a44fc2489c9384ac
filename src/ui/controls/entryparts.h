#pragma once

#include "ui/controls/fieldcontrols.h"
#include <functional>

class QAction;
class QPlainTextEdit;
class QTabWidget;

// What an entry of several pages is put together from. Rows of details are a `DetailsBox` (ui/grid/detailsbox.h).

QWidget *column(const QList<QWidget *> &parts); ///< a page: its parts one under the other
QWidget *beside(QWidget *left, QWidget *right);
/// Pages with their titles. Turning to one puts the keyboard into its first field.
QTabWidget *tabsOf(std::initializer_list<std::pair<QWidget *, const char *>> pages);
/// A block of fields in whose edits the first letter becomes a capital, as in names; not in e-mail addresses.
QWidget *namesBlock(FieldControls &fields, const QList<EntryField> &entries, int columns = 1,
                    const QString &title = {});

/// Enter begins a line in such a text, as in an address, while it is being typed. On an empty line, and where nothing
/// was typed, it goes on.
void beginsLines(QPlainTextEdit &text);

void showWithLabel(QWidget &control, bool shown); ///< a control of such a block
void setLabel(const QWidget &control, const QString &text);

/// Lets others share the place of a control that lies in a layout.
void putBehind(QWidget &control, const QList<QWidget *> &others);
/// Puts a button "..." behind such a control. Ctrl+Enter in that control presses it, and in every
/// other one that is given the answered action; so does a double click in a text of several lines.
QAction *addDotsButton(QWidget &control, const QString &hint, const std::function<void()> &click);
/// A double click in a control does what the button beside it does.
void pressOnDoubleClick(QWidget &control, QAction &button);
