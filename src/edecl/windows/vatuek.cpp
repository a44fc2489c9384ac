#include "edecl/windows/vatuek.h"

#include "core/messages.h"
#include "ui/controls/calcedit.h"
#include "ui/dialogs/okcancel.h"
#include <QAction>
#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>
#include <QTableView>

TfrmVATUEK::TfrmVATUEK(int year, const QList<EuContractorName> &contractors, const QList<EuCorrection> &rows,
                       QWidget *parent)
    : QDialog(parent), m_year(year), m_pages(new QTabWidget), m_number(new SpinEdit(1, 99)),
      m_numberYear(new SpinEdit(1900, 2999)), m_print(new QPushButton("Drukuj VAT-UEK"))
{
    setWindowTitle("VAT-UEK");
    m_numberYear->setValue(year);
    addPage("&Dostawy", new CorrectionModel(EuTransaction::Delivery, contractors, rows, this));
    addPage("&Nabycia", new CorrectionModel(EuTransaction::Acquisition, contractors, rows, this));
    if (year > 2009)
        addPage("&Usługi", new CorrectionModel(EuTransaction::Service, contractors, rows, this));

    QLabel *label = labelFor("&Kolejny numer formularza", m_number);
    auto *numbers = new QHBoxLayout;
    for (QWidget *part : std::initializer_list<QWidget *>{label, m_number, new QLabel("/"), m_numberYear})
        numbers->addWidget(part);
    numbers->addStretch();
    connect(m_numberYear, &QSpinBox::editingFinished, this, &TfrmVATUEK::yearEntered);

    auto *buttons = new OkCancel(*this);
    buttons->addButton(m_print, QDialogButtonBox::ActionRole);
    m_print->hide();

    auto *page = new QVBoxLayout(this);
    page->addWidget(m_pages);
    page->addLayout(numbers);
    page->addWidget(buttons);
    resize(fontMetrics().averageCharWidth() * 110, fontMetrics().height() * 24);
}

void TfrmVATUEK::addPage(const QString &caption, CorrectionModel *model)
{
    auto *table = new QTableView;
    table->setModel(model);
    table->setItemDelegate(new ChoiceDelegate(table));
    table->setEditTriggers(QAbstractItemView::AnyKeyPressed | QAbstractItemView::EditKeyPressed
                           | QAbstractItemView::DoubleClicked | QAbstractItemView::SelectedClicked);
    table->setTabKeyNavigation(true);
    table->horizontalHeader()->setSectionResizeMode(QHeaderView::ResizeToContents);
    table->horizontalHeader()->setSectionResizeMode(CorrectionModel::Contractor, QHeaderView::Stretch);
    auto *remove = new QAction("&Usuń korektę", table);
    remove->setShortcut(QKeySequence("Ctrl+Del"));
    remove->setShortcutContext(Qt::WidgetWithChildrenShortcut);
    connect(remove, &QAction::triggered, this, &TfrmVATUEK::removeCurrentRow);
    table->addAction(remove);
    table->setContextMenuPolicy(Qt::ActionsContextMenu);
    m_models << model;
    m_pages->addTab(table, caption);
}

void TfrmVATUEK::removeCurrentRow()
{
    const auto *table = qobject_cast<QTableView *>(m_pages->currentWidget());
    table->model()->removeRow(table->currentIndex().row());
}

void TfrmVATUEK::yearEntered()
{
    if (m_numberYear->value() != m_year)
        WarningMsg("Podany rok nie jest zgodny z rokiem, którego dotyczą bieżące dane!");
}

QList<EuCorrection> TfrmVATUEK::corrections() const
{
    QList<EuCorrection> rows;
    for (const CorrectionModel *model : m_models)
        rows << model->rows();
    return rows;
}

QString TfrmVATUEK::NumerFormularzaText() const
{
    return QString("%1/%2").arg(m_number->value()).arg(m_numberYear->value());
}

void TfrmVATUEK::setPrint(std::function<void()> print)
{
    m_print->setVisible(bool(print));
    connect(m_print, &QPushButton::clicked, this, std::move(print));
}
