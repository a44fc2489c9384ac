#include "transfers/windows/textlibrary.h"

#include "transfers/przdm.h"
#include "ui/windows/statuspanels.h"

/// All lists share one layout, but for the title and width of their column.
static void showCategory(TLForm &window, const TextList &list, int usualWidth)
{
    GridColumn names("Nazwa", list.width > 0 ? list.width : usualWidth, list.title);
    names.ownTitle = names.ownWidth = true;
    window.LGrid->setColumns({names});
    window.Table = &dataModule<TPrzDM>().TrescT;
    window.Table->WindowFilter = list.category ? QString("[@Owner]=%1").arg(list.category) : QString();
    window.setWindowTitle("BIBLIOTEKA");
    window.IniSection = "Tresc";
    window.DefaultSearchField = "Nazwa";
    window.HelpTopic = "tresc";
    window.StatusBar->hide();
}

/// A new text belongs to the list for which the window stands open.
static void keepCategory(QzTable &text, int category)
{
    if (category)
        text["@Owner"] = category;
}

TTrescF::TTrescF(const TextList &list, QWidget *parent) : TLForm(parent), m_list(list)
{
    setObjectName("TrescF");
    showCategory(*this, list, 330);
}

void TTrescF::tableMessage(QzTable &table, TableMessage message)
{
    TLForm::tableMessage(table, message);
    if (message != TableMessage::BeforePost)
        return;
    keepCategory(table, m_list.category);
    if (const QString text = table["Nazwa"].asString(); m_list.length > 0 && text.size() > m_list.length)
        table["Nazwa"] = text.left(m_list.length);
}

TMTrescF::TMTrescF(const TextList &list, QWidget *parent) : TLPRForm(parent), m_category(list.category)
{
    setObjectName("MTrescF");
    showCategory(*this, list, 353);
    addFields({{"&Skrót", "Nazwa"}, {"O&pis", "Opis", "", 6}});
}

void TMTrescF::tableMessage(QzTable &table, TableMessage message)
{
    TLPRForm::tableMessage(table, message);
    if (message == TableMessage::BeforePost)
        keepCategory(table, m_category);
}

// --- Choosing

namespace {

/// The "@I" of the row that the user chose; 0 for none, and for the one he started on.
template <class Window> int chosenRow(const TextList &list, const QString &current)
{
    QzTable &texts = dataModule<TPrzDM>().TrescT;
    texts.EnsureOpen();
    int start = 0;
    if (!current.isEmpty())
        start = database()
                    .value(R"(SELECT "@I" FROM firm."TRESC" WHERE upper("Nazwa")=upper(?1)
                              AND ("@Owner"=?2 OR ?2=0) ORDER BY "@I" LIMIT 1)",
                           {current, list.category})
                    .toInt();
    int chosen = 0;
    {
        Window window(list);
        chosen = window.Choose(0, start);
    }
    texts.WindowFilter.clear();
    return chosen == start ? 0 : chosen;
}

QString textOf(int id, const char *column)
{
    return database().value(QString(R"(SELECT "%1" FROM firm."TRESC" WHERE "@I"=?1)").arg(column), {id}).toString();
}

} // namespace

QString chooseText(const TextList &list, const QString &current)
{
    const int chosen = chosenRow<TTrescF>(list, current);
    return chosen > 0 ? textOf(chosen, "Nazwa") : QString();
}

void ChooseTextFromLibrary(Dataset &row, const QString &field, const TextList &list, bool startOnText)
{
    const bool isMemo = row[field].type() == FieldType::Memo;
    const QString current = startOnText && !isMemo ? row[field].asString() : QString();
    const int chosen = isMemo ? chosenRow<TMTrescF>(list, {}) : chosenRow<TTrescF>(list, current);
    if (chosen <= 0)
        return;
    if (!row.isEditing())
        EditWithRetry(row);
    row[field] = textOf(chosen, isMemo ? "Opis" : "Nazwa");
}
