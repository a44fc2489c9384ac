#pragma once

#include "engine/columnsearch.h"
#include "engine/dataset.h"
#include "ui/windows/gridwindow.h"
#include <QDialog>
#include <QPointer>
#include <functional>
#include <optional>

class QCheckBox;
class QComboBox;
class QPushButton;
class RadioBox;

/// What to look for, and where.
struct SearchFor {
    QString text;
    QString field;
    bool quick = true; ///< the engine finds the first row
    bool caseSensitive = false;
    using enum TextPart;
    TextPart match = Beginning;
    bool backwards = false;
    bool fromCursor = false;
    bool highlightedOnly = false;
};

struct Found {
    int row = -1; ///< from 0; -1: none
    bool broken = false; ///< by the user
};
/// `again` goes on behind the current row and once around the end. The dataset doesn't move.
Found findRow(const Dataset &dataset, const SearchFor &search, bool again, const std::function<bool()> &highlighted);

/// The last texts searched in a table, the newest first: a file beside the table, shared by its users.
class SearchHistory {
public:
    explicit SearchHistory(const Dataset &dataset); ///< of a query there is none
    QStringList texts() const;
    void add(const QString &text);

private:
    QString m_file;
};

/// "Szukaj", over a query "Wyszukiwanie". There is one for all windows: it keeps its settings, and the window that
/// searched last can go on. What a window hides from the user can't be searched, since a hit would tell it.
class TFindRecDlg : public QDialog {
    Q_OBJECT

public:
    static TFindRecDlg &instance();

    enum Result { Cancel = 0, First = 1, Next = 4 };
    Result Execute(GridWindow &window, const QString &firstCharacter = {});
    SearchFor search() const;
    /// Goes to the row found; tells when there is none. For windows whose fields have other names in the table.
    void run(GridWindow &window, Result which, const std::function<bool()> &highlighted);
    const GridWindow *lastWindow() const { return m_window; }

private:
    TFindRecDlg();
    QWidget *makeSettings();
    void applyQuick();
    void fill(GridWindow &window, const QString &firstCharacter);
    void fillFields(const QString &chosen);
    std::optional<Found> findQuickly(Dataset &dataset, const SearchFor &search) const;

    QPointer<GridWindow> m_window;
    QComboBox *m_text;
    QComboBox *m_field;
    QCheckBox *m_quick;
    QCheckBox *m_system;
    QCheckBox *m_caseSensitive;
    QCheckBox *m_fragment;
    QCheckBox *m_beginning;
    RadioBox *m_direction;
    RadioBox *m_from;
    RadioBox *m_range;
    QWidget *m_settings;
    QPushButton *m_more;
};
