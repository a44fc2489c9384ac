#include "templates/windows/mklobjf.h"

#include "base/polish.h"
#include "base/text.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "templates/datagroups.h"
#include "templates/windows/layouteditor.h"
#include "templates/windows/owndocumentdialog.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QBoxLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>

namespace {

constexpr int fileColumn = 1;

/// Widths are in characters; the last column takes the rest.
QTreeWidget *makeList(const QStringList &titles, const QList<int> &widths)
{
    auto *list = new QTreeWidget;
    list->setRootIsDecorated(false);
    list->setAllColumnsShowFocus(true);
    list->setHeaderLabels(titles);
    for (int column = 0; column < widths.size(); ++column)
        list->setColumnWidth(column, list->fontMetrics().averageCharWidth() * widths[column]);
    return list;
}

QString windowsText(const TMKL &document)
{
    if (!document.isOwn())
        return "(dokument programu)";
    const QStringList windows = ownDocument(document.number).windows;
    QStringList names;
    for (const DataGroup &group : MKLTagGroups())
        if (windows.contains(group.prefix))
            names << group.name;
    return names.join(", ");
}

} // namespace

TMKLObjF::TMKLObjF(QWidget *parent)
    : QDialog(parent), DocumentList(makeList({"Nazwa", "Numer", "W jakich oknach"}, {42, 14})),
      LayoutList(makeList({"Opis", "Plik", "Aktywna", "W menu wydruku"}, {42, 14, 12})), m_column(new QVBoxLayout(this))
{
    setObjectName("MKLObjF");
    setWindowTitle("MAKIETY DOKUMENTÓW");
    addHelpKey(*this, "makiety");
    const QList<QKeySequence> insert{Qt::Key_Insert, Qt::Key_F7}, remove{Qt::Key_Delete, Qt::Key_F8},
        edit{Qt::Key_F6, Qt::Key_Return, Qt::Key_Enter};
    addList("&Dokumenty", DocumentList,
            {{"&Nowy...", insert, &TMKLObjF::newDocument, nullptr},
             {"Po&praw...", edit, &TMKLObjF::editDocument, &TMKLObjF::hasOwnDocument},
             {"&Usuń", remove, &TMKLObjF::deleteDocument, &TMKLObjF::hasOwnDocument}});
    addList("&Makiety dokumentu", LayoutList,
            {{"No&wa...", insert, &TMKLObjF::newLayout, &TMKLObjF::hasLayout},
             {"&Edytuj...", edit, &TMKLObjF::editLayout, &TMKLObjF::mayChangeLayout},
             {"&Aktywna", {Qt::Key_Space}, &TMKLObjF::activateLayout, &TMKLObjF::hasLayout},
             {"Pod&gląd", {Qt::Key_F2}, &TMKLObjF::previewLayout, &TMKLObjF::hasLayout},
             {"U&suń", remove, &TMKLObjF::removeLayout, &TMKLObjF::mayChangeLayout}});
    auto *bottom = new QHBoxLayout;
    bottom->addWidget(new QLabel("Dokumenty drukuje się z menu wydruku wybranych okien: „Dokumenty własne”."), 1);
    QPushButton *close = commandButton("&Zamknij", [this] { reject(); });
    close->setFocusPolicy(Qt::NoFocus);
    bottom->addWidget(close);
    m_column->addLayout(bottom);
    resize(fontMetrics().averageCharWidth() * 125, fontMetrics().height() * 32);

    connect(DocumentList, &QTreeWidget::currentItemChanged, this, [this] { guarded([this] { showLayouts({}); }); });
    connect(LayoutList, &QTreeWidget::currentItemChanged, this, &TMKLObjF::updateButtons);
    showDocuments(0);
    DocumentList->setFocus();
}

void TMKLObjF::addList(const QString &title, QTreeWidget *list, const QList<Command> &commands)
{
    auto *box = new QGroupBox(title);
    auto *row = new QHBoxLayout(box);
    auto *buttons = new QVBoxLayout;
    row->addWidget(list, 1);
    row->addLayout(buttons);
    for (const Command &command : commands) {
        QPushButton *button = commandButton(command.text, [this, run = command.run] { (this->*run)(); });
        button->setFocusPolicy(Qt::NoFocus); // Tab goes from list to list
        button->setToolTip(command.keys.first().toString());
        buttons->addWidget(button);
        if (command.enabled)
            m_buttons.append({button, command.enabled});
        auto *keys = new QShortcut(list);
        keys->setKeys(command.keys);
        keys->setContext(Qt::WidgetShortcut);
        connect(keys, &QShortcut::activated, button, &QPushButton::click);
        if (command.keys.contains(Qt::Key_Return)) // queued: the command fills the list anew
            connect(list, &QTreeWidget::doubleClicked, button, &QPushButton::click, Qt::QueuedConnection);
    }
    buttons->addStretch();
    m_column->addWidget(box, 1);
}

// --- What it shows

void TMKLObjF::showDocuments(int number)
{
    {
        const QSignalBlocker quiet(DocumentList);
        m_documents = allDocuments();
        DocumentList->clear();
        for (const auto &listed : m_documents) {
            auto *row = new QTreeWidgetItem(DocumentList,
                                            {listed->name, QString::number(listed->number), windowsText(*listed)});
            if (listed->number <= number || !DocumentList->currentItem())
                DocumentList->setCurrentItem(row);
        }
    }
    showLayouts({});
}

/// "" is the active one.
void TMKLObjF::showLayouts(const QString &file)
{
    LayoutList->clear();
    updateButtons();
    if (!document())
        return;
    document()->WriteStandardLayout();
    for (const ListedLayout &layout : layoutsOf(document()->number)) {
        auto *row = new QTreeWidgetItem(
            LayoutList, {layout.caption, layout.file, layout.active ? "Tak" : "", BoolToTakNie(layout.inPrintMenu)});
        if (file.isEmpty() ? layout.active : layout.file == file)
            LayoutList->setCurrentItem(row);
    }
}

void TMKLObjF::updateButtons()
{
    for (const auto &[button, enabled] : m_buttons)
        button->setEnabled((this->*enabled)());
}

std::shared_ptr<TMKL> TMKLObjF::document() const
{
    return m_documents.value(DocumentList->currentIndex().row());
}

QString TMKLObjF::layoutFile() const
{
    return document() && LayoutList->currentItem() ? LayoutList->currentItem()->text(fileColumn) : QString();
}

bool TMKLObjF::isStandardLayout() const
{
    return samePolishText(layoutFile(), standardLayoutFile(document()->number));
}

bool TMKLObjF::hasOwnDocument() const
{
    return document() && document()->isOwn();
}

/// Not the standard layout of a document of the program: the next print would write it anew.
bool TMKLObjF::mayChangeLayout() const
{
    return hasLayout() && (hasOwnDocument() || !isStandardLayout());
}

// --- Documents

void TMKLObjF::newDocument()
{
    if (const int number = editOwnDocument(0, this)) {
        showDocuments(number);
        LayoutList->setFocus();
    }
}

void TMKLObjF::editDocument()
{
    if (const int number = editOwnDocument(document()->number, this))
        showDocuments(number);
}

void TMKLObjF::deleteDocument()
{
    const int number = document()->number;
    if (!confirmed("Usunąć dokument " + PolishUpperCase(document()->name) + " ze wszystkimi jego makietami?"))
        return;
    showErrors([=] { deleteOwnDocument(number); }); // it may be gone although a layout stayed
    showDocuments(number);
}

// --- Layouts

/// It starts as a copy of the one chosen.
void TMKLObjF::newLayout()
{
    Layout copy = document()->load(layoutFile());
    copy.description.clear();
    const QString file = freeLayoutFile(document()->number);
    if (LayoutEditor(*document(), file, copy, this).exec() == Accepted)
        showLayouts(file);
}

void TMKLObjF::editLayout()
{
    const QString file = layoutFile();
    if (LayoutEditor(*document(), file, document()->load(file), this).exec() == Accepted)
        showLayouts(file);
}

void TMKLObjF::activateLayout()
{
    setActiveLayout(document()->number, layoutFile());
    showLayouts({});
}

void TMKLObjF::previewLayout()
{
    Printout page = PrintDocument(document()->number, layoutFile());
    document()->check(document()->load(layoutFile()), layoutFile()); // a page leaves out unknown loops
    ShowPrintout(std::move(page));
}

void TMKLObjF::removeLayout()
{
    if (!confirmed(isStandardLayout() ? "Makiety standardowej nie można usunąć. Przywrócić jej początkową postać?"
                                      : "Usunąć makietę " + PolishUpperCase(LayoutList->currentItem()->text(0)) + "?"))
        return;
    const int number = document()->number;
    deleteLayout(number, layoutFile());
    setActiveLayout(number, activeLayoutFile(number)); // or the next layout with that file's name would be active
    showLayouts({});
}
