#include "templates/windows/taglist.h"

#include "templates/datagroups.h"
#include "templates/mkl.h"
#include "ui/windows/gridwindow.h"
#include <QBoxLayout>
#include <QCoreApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTreeWidget>

namespace {

enum Column { TagColumn, DescriptionColumn };
constexpr int endRole = Qt::UserRole;

QTreeWidgetItem *addGroup(QTreeWidget &tree, const QString &title)
{
    auto *group = new QTreeWidgetItem(&tree, {title});
    group->setFirstColumnSpanned(true);
    QFont bold = tree.font();
    bold.setBold(true);
    group->setFont(TagColumn, bold);
    return group;
}

void addTags(QTreeWidgetItem *group, const QList<Tag> &tags, const QString &end = {})
{
    for (const Tag &tag : tags) {
        auto *entry = new QTreeWidgetItem(group, {tag.name, tag.description});
        entry->setData(TagColumn, endRole, end);
        entry->setToolTip(TagColumn, tag.name);
        entry->setToolTip(DescriptionColumn, tag.description);
    }
}

} // namespace

TagList::TagList(const TMKL &document) : m_search(new QLineEdit), m_tree(new QTreeWidget)
{
    m_tree->setHeaderLabels({"Tag", "Opis"});
    m_tree->setColumnWidth(TagColumn, fontMetrics().averageCharWidth() * 28);
    m_tree->setIndentation(fontMetrics().height() * 3 / 4);
    addTags(addGroup(*m_tree, "Dokument"), document.tags());
    for (const DataGroup *source : offeredGroups(DataGroup::Source)) {
        QTreeWidgetItem *group = addGroup(*m_tree, source->name);
        addTags(group, source->tags());
        addTags(group, {{QString("#LOOP %1#").arg(source->name), "Pętla: wszystkie pozycje dokumentu"}}, "#ENDLOOP#");
        addTags(group, {{QString("#SUM %1_").arg(source->prefix), "Suma pola wszystkich pozycji, np. #SUM KBP_Kwota#"}},
                "#");
    }
    for (const NamedRows &rows : namedRows(2))
        addTags(addGroup(*m_tree, rows.title), rows.tags());
    addTags(addGroup(*m_tree, "Pismo, tło, strony i liczniki"), MKLCommonTags());
    QTreeWidgetItem *conditions = addGroup(*m_tree, "Warunki");
    addTags(conditions,
            {{"#IF tag#", "Gdy wartością jest Tak"}, {"#IF tag=\"tekst\"#", "Gdy wartością jest ten tekst"}},
            "#ENDIF#");
    addTags(conditions, {{"#ELSE#", "W przeciwnym razie"}});
    m_tree->topLevelItem(0)->setExpanded(true);

    auto *label = new QLabel("Ta&gi (Enter wstawia wybrany):");
    label->setBuddy(m_search);
    m_search->setPlaceholderText("Szukaj");
    m_search->setClearButtonEnabled(true);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(label);
    column->addWidget(m_search);
    column->addWidget(m_tree);

    m_search->installEventFilter(this);
    m_tree->installEventFilter(this);
    connect(m_search, &QLineEdit::textChanged, this, &TagList::narrow);
    connect(m_tree, &QTreeWidget::itemDoubleClicked, this, [this](const QTreeWidgetItem *item) {
        if (item->parent())
            chooseCurrent();
    });
}

void TagList::narrow()
{
    const QString wanted = m_search->text().trimmed();
    QTreeWidgetItem *first = nullptr;
    for (int place = 0; place < m_tree->topLevelItemCount(); ++place) {
        QTreeWidgetItem *group = m_tree->topLevelItem(place);
        bool any = false;
        for (int row = 0; row < group->childCount(); ++row) {
            QTreeWidgetItem *entry = group->child(row);
            const bool fits =
                (entry->text(TagColumn) + u'\n' + entry->text(DescriptionColumn)).contains(wanted, Qt::CaseInsensitive);
            entry->setHidden(!fits);
            any |= fits;
            if (fits && !first)
                first = entry;
        }
        group->setHidden(!any);
        group->setExpanded(!wanted.isEmpty());
    }
    m_tree->setCurrentItem(first);
}

void TagList::chooseCurrent()
{
    QTreeWidgetItem *item = m_tree->currentItem();
    if (item && !item->parent())
        item->setExpanded(!item->isExpanded());
    else if (item && onChoose)
        onChoose(item->text(TagColumn), item->data(TagColumn, endRole).toString());
}

/// The list is moved through and chosen from without leaving the line of the search.
bool TagList::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::FocusIn && watched == m_search)
        m_search->selectAll();
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto &key = static_cast<QKeyEvent &>(*event);
    if (isEnter(key)) {
        chooseCurrent();
        return true;
    }
    if (watched != m_search || (key.key() != Qt::Key_Up && key.key() != Qt::Key_Down))
        return false;
    QCoreApplication::sendEvent(m_tree, event);
    return true;
}
