#include "transfers/windows/printsettings.h"

#include "core/messages.h"
#include "core/settings.h"
#include "transfers/forms/transfersheets.h"
#include "transfers/windows/printsheets.h"
#include "transfers/windows/przelewy.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/registry.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QTableWidget>

static const QString common = "Przelew";
static constexpr const char *kindCaptions[]{"ZWYKŁY", "PODATKI", "ZUS"};

namespace {

/// The paper and the layout, as the settings and the reminder ask for them.
class PaperChoice : public QComboBox {
public:
    explicit PaperChoice(const TPrintPrzelCfg &config)
    {
        for (const auto &[text, plain, layout] : choices)
            addItem(text);
        for (int i = 0; i < count(); ++i)
            if (choices[i].plain == config.plainPaper && choices[i].layout == config.layout)
                setCurrentIndex(i);
    }
    void store(TPrintPrzelCfg &config) const
    {
        config.plainPaper = choices[currentIndex()].plain;
        config.layout = choices[currentIndex()].layout;
    }
    bool isPlain() const { return choices[currentIndex()].plain; }

private:
    struct Paper {
        const char *text;
        bool plain;
        int layout;
    };
    static constexpr Paper choices[]{
        {"zwykły papier, dwa odcinki", true, 0},   {"zwykły papier, cztery odcinki", true, 1},
        {"gotowy druk, cztery odcinki", false, 0}, {"gotowy druk, dwa odcinki", false, 1},
        {"gotowy druk samokopiujący", false, 2},
    };
};

QSpinBox *tenths()
{
    auto *box = new QSpinBox;
    box->setRange(-500, 500);
    box->setToolTip("0,1 mm");
    return box;
}

/// How far the data of pre-printed forms are moved, for the layout that is chosen.
class FitPage : public QWidget {
public:
    explicit FitPage(TransferKind kind)
        : m_right(tenths()), m_down(tenths()), m_size(new QSpinBox), m_fields(new QTableWidget)
    {
        auto *rows = new QFormLayout(this);
        m_size->setRange(900, 1100);
        rows->addRow("W p&rawo (0,1 mm):", m_right);
        rows->addRow("W &dół (0,1 mm):", m_down);
        rows->addRow("Wielkość (&‰):", m_size);
        const QList<FormField> &fields = transferForm(int(kind)).fields;
        m_fields->setColumnCount(2);
        m_fields->setRowCount(int(fields.size()));
        m_fields->setHorizontalHeaderLabels({"w prawo", "w dół"});
        m_fields->setTabKeyNavigation(false);
        for (int row = 0; row < fields.size(); ++row) {
            m_names << fields[row].name;
            m_fields->setVerticalHeaderItem(row, new QTableWidgetItem(QString(fields[row].label).left(50)));
            for (int column = 0; column < 2; ++column)
                m_fields->setCellWidget(row, column, tenths());
        }
        m_fields->verticalHeader()->setFixedWidth(290);
        for (int column = 0; column < 2; ++column)
            m_fields->setColumnWidth(column, 80);
        m_fields->setMinimumSize(480, 220);
        rows->addRow(m_fields);
    }
    void show(const TPrintPrzelCfg::Fit &fit)
    {
        m_right->setValue(fit.shift.x());
        m_down->setValue(fit.shift.y());
        m_size->setValue(fit.size);
        for (int row = 0; row < m_names.size(); ++row) {
            const QPoint shift = fit.fields.value(m_names[row]);
            cell(row, 0)->setValue(shift.x());
            cell(row, 1)->setValue(shift.y());
        }
    }
    TPrintPrzelCfg::Fit fit() const
    {
        TPrintPrzelCfg::Fit fit{{m_right->value(), m_down->value()}, m_size->value(), {}};
        for (int row = 0; row < m_names.size(); ++row)
            if (const QPoint shift(cell(row, 0)->value(), cell(row, 1)->value()); !shift.isNull())
                fit.fields.insert(m_names[row], shift);
        return fit;
    }

private:
    QSpinBox *cell(int row, int column) const { return static_cast<QSpinBox *>(m_fields->cellWidget(row, column)); }

    QSpinBox *m_right, *m_down, *m_size;
    QTableWidget *m_fields;
    QStringList m_names;
};

} // namespace

bool editPrintConfig(TPrintPrzelCfg &config, QWidget *parent)
{
    TPrintPrzelCfg typed = config;
    auto *paper = new PaperChoice(typed);
    auto *words = new QCheckBox("Kwota &słownie (bez zaznaczenia: sylabami, *jed*dwa*5/100)");
    words->setChecked(typed.amountInWords);
    auto *pattern = new QLineEdit(typed.amountPattern);
    pattern->setToolTip("Litera N oznacza miejsce kwoty, np. *N*");
    auto *general = new QWidget;
    auto *rows = new QFormLayout(general);
    rows->addRow("&Papier:", paper);
    rows->addRow(words);
    rows->addRow("&Wzór kwoty:", pattern);
    QLineEdit *symbols[3] = {};
    if (typed.kind == TransferKind::Tax) {
        auto *box = new QGroupBox("Symbol formularza dla podatku dochodowego");
        auto *lines = new QFormLayout(box);
        static constexpr const char *names[]{"wg s&kali:", "&liniowego:", "&ryczałtu:"};
        for (int i = 0; i < 3; ++i) {
            symbols[i] = new QLineEdit(typed.incomeTaxSymbols[i]);
            symbols[i]->setMaxLength(transferNameLength);
            lines->addRow(names[i], symbols[i]);
        }
        rows->addRow(box);
    }
    auto *fits = new FitPage(typed.kind);
    const auto store = [&] {
        if (!typed.plainPaper) // the page shows the shifts of the paper before
            typed.fits[qBound(0, typed.layout, 2)] = fits->fit();
        paper->store(typed);
        typed.amountInWords = words->isChecked();
        typed.amountPattern = pattern->text();
        for (int i = 0; i < 3 && symbols[i]; ++i)
            typed.incomeTaxSymbols[i] = symbols[i]->text().trimmed();
    };

    QWidget panel;
    QTabWidget *pages = tabsOf({{general, "&Ogólne"}, {fits, "Przes&unięcia"}});
    (new QVBoxLayout(&panel))->addWidget(pages);
    const auto follow = [&] {
        pages->setTabEnabled(1, !typed.plainPaper);
        fits->show(typed.fit());
    };
    follow();
    QObject::connect(paper, &QComboBox::currentIndexChanged, &panel, [&] {
        store();
        follow();
    });
    PanelDialog dialog(QString("Parametry wydruku ") + kindCaptions[int(typed.kind)], panel, parent);
    QObject::connect(dialog.addButton("Wydruk &próbny"), &QPushButton::clicked, &panel, [&] {
        guarded([&] {
            store();
            printSheets(testSheet(typed), "Wydruk próbny przelewu", &dialog);
        });
    });
    if (dialog.Execute() != PanelDialog::Ok)
        return false;
    store();
    config = typed;
    return true;
}

void editPrintSettings(TransferKind kind, const QString &section, bool perUser, QWidget *parent)
{
    TPrintPrzelCfg config;
    config.Load(kind, section, perUser);
    if (editPrintConfig(config, parent))
        config.Save(section, perUser);
}

QWidget *printSettingsButtons(const std::function<void(TransferKind kind)> &click)
{
    auto *box = new QGroupBox("Parametry wydruków");
    auto *buttons = new QHBoxLayout(box);
    for (const auto &[text, kind] :
         {std::pair{"Z&wykły", TransferKind::Ordinary}, {"&Podatki", TransferKind::Tax}, {"&ZUS", TransferKind::Zus}})
        buttons->addWidget(commandButton(text, [click, which = kind] { click(which); }));
    return box;
}

// --- The common settings

/// An open window of transfers shows amounts as the settings say.
static void tellTransfersWindow()
{
    if (auto *window = qobject_cast<TKPrzelewF *>(WindowRegistry::instance().window("actPrzelewy")))
        window->readPrintSettings();
}

void configureTransferPrint()
{
    QWidget panel;
    auto *rows = new QVBoxLayout(&panel);
    PanelDialog *dialog = nullptr;
    rows->addWidget(printSettingsButtons([&](TransferKind kind) { editPrintSettings(kind, common, false, dialog); }));
    auto *mayChange = new QCheckBox("&Użytkownicy mogą zmieniać");
    mayChange->setChecked(usersChangeTransferPrint());
    QPushButton *forAll = commandButton("Ustaw &takie parametry wszystkim użytkownikom", [] {
        if (confirmed("Na pewno ustawić takie parametry wszystkim użytkownikom?"))
            forgetUsersTransferPrint();
    });
    forAll->setToolTip("Usuwa własne parametry wydruku przelewów wszystkich użytkowników");
    rows->addWidget(commandButton("Przywróć &domyślne parametry", [mayChange] {
        if (!confirmed("Na pewno przywrócić domyślne ustawienia parametrów?"))
            return;
        TPrintPrzelCfg::RestoreDefaults(common);
        mayChange->setChecked(usersChangeTransferPrint());
    }));
    rows->addWidget(mayChange);
    rows->addWidget(forAll);
    forAll->setVisible(mayChange->isChecked());
    QObject::connect(mayChange, &QCheckBox::toggled, forAll, &QWidget::setVisible);

    PanelDialog window("Konfiguracja przelewów", panel, nullptr);
    dialog = &window;
    window.HelpTopic = "1405";
    window.okButton->setText("Za&mknij");
    window.cancelButton->hide();
    if (window.Execute() != PanelDialog::Ok)
        return;
    ProgIniWriteBool(common, u"UserCanChange", mayChange->isChecked());
    tellTransfersWindow();
}

bool remindOfPrintSettings(const Row &transfer, QWidget *parent)
{
    if (!IniReadBool(common, u"ShowPrintConfigMessage", 1, true))
        return true;
    TPrintPrzelCfg config = printConfigOf(transfer);
    QWidget panel;
    auto *rows = new QFormLayout(&panel);
    auto *paper = new PaperChoice(config);
    rows->addRow("Sprawdź, na jakim papierze mają być drukowane przelewy.", static_cast<QWidget *>(nullptr));
    rows->addRow("&Papier:", paper);
    auto *never = new QCheckBox("Nie pokazuj &więcej tego komunikatu");
    rows->addRow(never);
    PanelDialog dialog("Wydruk przelewów", panel, parent);
    dialog.EnterConfirms = true;
    if (dialog.Execute() != PanelDialog::Ok)
        return false;
    if (never->isChecked())
        IniWriteBool(common, u"ShowPrintConfigMessage", 1, false);
    const TPrintPrzelCfg before = config;
    paper->store(config);
    if (!(config == before))
        config.Save(printSectionOf(transfer), true);
    return true;
}
