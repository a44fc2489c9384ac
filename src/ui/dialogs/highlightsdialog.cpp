/*
 * Keeps named sets of row ids in the table DEFPODSW, one set to a record, and asks the user under
 * which name to write or which one to read. Each of the two entry functions opens the table and
 * lends it to a short-lived dialog. Saving gets a name back and then looks up, fills and posts the
 * record itself. Loading gets only a yes or no, because the answer is the record the table has
 * been left on, and its "@Memo" is then split into ids.
 */
#include "ui/dialogs/highlightsdialog.h"

#include "core/messages.h"
#include "core/qztable.h"
#include "core/session.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/okcancel.h"
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

namespace {

/// Asks for the name of a definition to save, or lets the user choose or delete a saved one.
class TfrmPodswOdczyt : public QDialog {
public:
    TfrmPodswOdczyt(QzTable &table, QString window)
        : QDialog(QApplication::activeWindow()), m_table(table), m_window(std::move(window))
    {
    }

    QString askName(); ///< "" when he changed his mind
    bool choose(); ///< the table stands on the chosen definition

private:
    void fill();
    void removeChosen();

    // Borrowed from the caller, who reads the current record after choose(), so it has to outlive
    // the dialog.
    QzTable &m_table;
    QString m_window;
    QComboBox m_names;
    QCheckBox m_everybody{"Definicje wszystkich użytkowników"};
    // Both buttons are null until choose() makes them. fill() uses them unchecked, so it must not
    // run earlier.
    QPushButton *m_ok = nullptr;
    QPushButton *m_delete = nullptr;
};

// Lays out the dialog itself, as choose() does, so one object can serve only one of the two
// questions.
QString TfrmPodswOdczyt::askName()
{
    setWindowTitle("Zapis definicji podświetlenia");
    auto *form = new QFormLayout(this);
    form->setSizeConstraint(QLayout::SetFixedSize);
    auto *name = new QLineEdit;
    // The limit holds for what is typed; the author's name is added later by
    // saveHighlightDefinition() and doesn't count.
    name->setMaxLength(12);
    name->setMinimumWidth(fontMetrics().averageCharWidth() * 35); // as wide as the title
    form->addRow("Podaj nazwę", name);
    auto *buttons = new OkCancel(*this, {}, "&Zapisz");
    form->addRow(buttons);
    QPushButton *save = buttons->ok;
    save->setToolTip("Zapisuje definicję aktualnego stanu podświetleń rekordów w danym oknie.");
    save->setEnabled(false);
    connect(name, &QLineEdit::textChanged, save,
            [save](const QString &text) { save->setEnabled(!text.trimmed().isEmpty()); });
    return exec() == Accepted ? name->text().trimmed() : QString();
}

bool TfrmPodswOdczyt::choose()
{
    static bool everybody = false; // as the user left it, for every window
    setWindowTitle("Odczyt definicji podświetlenia");
    auto *form = new QFormLayout(this);
    form->setSizeConstraint(QLayout::SetFixedSize);
    m_names.setMinimumContentsLength(34); // 12 characters and the longest name of a user
    form->addRow("Wybierz definicję", &m_names);
    form->addRow(&m_everybody);
    m_everybody.setToolTip("Zaznaczenie pola udostępnia definicje wszystkich użytkowników. Jeżeli pole nie jest "
                           "zaznaczone, to widoczne są wyłącznie definicje bieżącego użytkownika.");
    // Set before toggled is connected: otherwise a remembered tick would call fill() while m_ok
    // and m_delete are still null.
    m_everybody.setChecked(everybody);
    auto *buttons = new OkCancel(*this, {}, "&Odczytaj");
    m_ok = buttons->ok;
    m_ok->setToolTip("Podświetla rekordy zgodnie z podaną definicją");
    m_delete = buttons->addButton("&Usuń", QDialogButtonBox::ActionRole);
    connect(m_delete, &QPushButton::clicked, this, [this] { guarded([this] { removeChosen(); }); });
    connect(&m_everybody, &QCheckBox::toggled, this, [this](bool all) {
        everybody = all;
        guarded([this] { fill(); });
    });
    form->addRow(buttons);
    fill();
    // With the box unticked the dialog opens even when empty, so that the user can tick it and see
    // the definitions of others.
    if (m_names.count() == 0) {
        WarningMsg(everybody ? "Brak definicji podświetleń w tym oknie."
                             : "Brak definicji podświetleń w tym oknie dla bieżącego użytkownika.");
        if (everybody)
            return false; // nor is there anything to tick
    }
    if (exec() != Accepted)
        return false;
    // Looks the record up anew by its "@I", since it may have gone from the table while the list
    // was open.
    if (m_table.Locate("@I", {m_names.currentData()}))
        return true;
    ErrorMsg("Brak definicji o podanej nazwie");
    return false;
}

void TfrmPodswOdczyt::fill()
{
    m_names.clear();
    for (int row = 0; row < m_table.recordCount(); ++row) {
        const RowPeek peek(m_table, row);
        // Also true for the records of others when the box is ticked, so it means "may be shown"
        // rather than "is mine".
        const bool own = m_everybody.isChecked() || m_table["UserId"].asInteger() == CurrentUserNumber();
        // The "@I" goes along as item data, because two users' records can't be told apart
        // reliably by the text shown.
        if (own && m_table["FormName"].asString() == m_window)
            m_names.addItem(m_table["Nazwa"].asString(), m_table["@I"].value());
    }
    // Preselects the last one listed; with an empty list this is -1, no choice.
    m_names.setCurrentIndex(m_names.count() - 1);
    m_delete->setEnabled(m_names.count() > 0);
    m_ok->setDefault(true); // a button that was disabled under the user's finger would keep Enter
}

void TfrmPodswOdczyt::removeChosen()
{
    // Locate puts the table on the record that remove() then deletes. The list is refilled in
    // every case, so a record that was already gone disappears from it too.
    if (!m_table.Locate("@I", {m_names.currentData()}))
        ErrorMsg("Brak definicji o nazwie" + m_names.currentText());
    else if (confirmed("Na pewno chcesz usunąć definicję " + m_names.currentText() + "?"))
        m_table.remove();
    fill();
}

} // namespace

void saveHighlightDefinition(const QString &window, const QList<int> &ids)
{
    QzTable table("DEFPODSW");
    table.EnsureOpen();
    QString name = TfrmPodswOdczyt(table, window).askName();
    if (name.isEmpty())
        return;
    // "Test" saved by user X becomes "Test (X)"; a name that already contains " (X)" isn't given
    // it twice.
    if (const QString author = " (" + session().user().name + ")"; !name.contains(author))
        name += author;
    // The user's number is part of the key, so only his own definition can be overwritten. When he
    // declines, nothing has been changed yet.
    if (!table.Locate("FormName;Nazwa;UserId", {window, name, CurrentUserNumber()}))
        table.insert();
    else if (userAgrees("Definicja o podanej nazwie już istnieje. Nadpisać?"))
        EditWithRetry(table);
    else
        return;
    // Ids 3 and 17 give ",3,17,", with a comma on both sides of each; no ids give "," alone.
    QString list = ",";
    for (const int id : ids)
        list += QString::number(id) + ",";
    table["FormName"] = window;
    table["UserId"] = CurrentUserNumber();
    table["Nazwa"] = name;
    table["@Memo"].setValue(list.toLatin1());
    PostWithFieldCheck(table);
}

std::optional<QList<int>> chooseHighlightDefinition(const QString &window)
{
    QzTable table("DEFPODSW");
    table.EnsureOpen();
    if (!TfrmPodswOdczyt(table, window).choose())
        return {};
    QList<int> ids;
    // The outer commas yield empty pieces, which are skipped. A definition saved without rows thus
    // returns an empty list, which differs from the nothing returned when the user cancels.
    for (const QByteArray &id : table["@Memo"].asBytes().split(','))
        if (!id.isEmpty())
            ids.append(id.toInt());
    return ids;
}
