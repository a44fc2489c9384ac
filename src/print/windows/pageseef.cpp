/*
 * Lets the user change the margins, orientation, font and table colours of a printout in a dialog
 * with two tabs. The constructor builds the widgets and fills them through showSettings, which
 * also serves the button for the defaults; settings() reads them back over a copy of m_before.
 * m_shown holds the colours that showSettings was last given, so that the switch without greys can
 * be undone. Accepting only gives warnings and closes the dialog: the caller has to fetch
 * settings() and apply them.
 */
#include "print/windows/pageseef.h"
#include "core/messages.h"
#include "ui/controls/entryparts.h"
#include "ui/dialogs/okcancel.h"
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFontComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTabWidget>

namespace {

QSpinBox *millimetres()
{
    auto *edit = new QSpinBox;
    edit->setRange(0, 100);
    return edit;
}

/// A list of the five colours, each with a patch of it.
QComboBox *colourList(const PageColours &colours)
{
    // Names and palette are matched by index, so the palette must not have more colours than there
    // are names here.
    static const char *const names[] = {"Biały", "Jasny", "Pośredni", "Ciemny", "Czarny"};
    auto *list = new QComboBox;
    for (size_t i = 0; i < colours.palette.size(); ++i) {
        QPixmap patch(14, 14);
        patch.fill(QColor(colours.palette[i]));
        // An outline reaches one pixel beyond the size given, so 13 fills the patch of 14. The
        // unnamed painter is gone at the end of this statement, before the patch is handed to the
        // list.
        QPainter(&patch).drawRect(0, 0, 13, 13);
        list->addItem(patch, names[i]);
    }
    return list;
}

} // namespace

TPageSeeF::TPageSeeF(const Printout &printout, QWidget *parent)
    : QDialog(parent), m_kind(printout.kind), m_before(printout.settings), m_defaults(printout.defaults)
{
    setWindowTitle("Właściwości");

    auto *margins = new QGroupBox("Marginesy (milimetry)");
    auto *marginRows = new QFormLayout(margins);
    marginRows->addRow("&Lewy:", MargL = millimetres());
    marginRows->addRow("&Prawy:", MargP = millimetres());
    marginRows->addRow("&Górny:", MargG = millimetres());
    marginRows->addRow("&Dolny:", MargD = millimetres());

    auto *orientation = new QGroupBox("Orientacja");
    auto *orientationRows = new QGridLayout(orientation);
    orientationRows->addWidget(m_portrait = new QRadioButton("P&ionowa"), 0, 0);
    orientationRows->addWidget(m_landscape = new QRadioButton("Po&zioma"), 1, 0);
    orientationRows->addWidget(m_paper = new QLabel, 0, 1, 2, 1, Qt::AlignCenter);
    m_paper->setMinimumSize(56, 56);

    auto *font = new QGroupBox("Czcionka");
    auto *fontRow = new QHBoxLayout(font);
    fontRow->addWidget(CzcionkaComboBox = new QFontComboBox, 1);
    CzcionkaComboBox->setEditable(false);
    RozmiarCzcionkiEdit = new QSpinBox;
    RozmiarCzcionkiEdit->setRange(6, 100);
    fontRow->addWidget(labelFor("&Rozmiar:", RozmiarCzcionkiEdit));
    fontRow->addWidget(RozmiarCzcionkiEdit);

    auto *page = new QWidget;
    auto *pageGrid = new QGridLayout(page);
    pageGrid->addWidget(margins, 0, 0);
    pageGrid->addWidget(orientation, 0, 1);
    pageGrid->addWidget(font, 1, 0, 1, 2);
    pageGrid->setRowStretch(2, 1);

    auto *fills = new QGroupBox("Wypełnienie komórek");
    auto *fillRows = new QFormLayout(fills);
    const char *const fillNames[] = {"&Jasna", "Poś&rednia", "&Ciemna"};
    // The order light, middle, dark is relied on by showGreys and settings(), which use the same
    // indexes.
    for (int i = 0; i < 3; ++i)
        fillRows->addRow(fillNames[i], m_fills[i] = colourList(m_before.colours));
    auto *lines = new QGroupBox("Linie tabeli");
    (new QHBoxLayout(lines))->addWidget(m_lines = colourList(m_before.colours));

    auto *tabs = new QTabWidget;
    tabs->addTab(page, "Ustawienia strony");
    tabs->addTab(column({fills, lines, m_noGreys = new QCheckBox("&Bez odcieni szarości")}), "Tabele");

    auto *buttons = new OkCancel(*this);
    const QPushButton *defaults = buttons->addButton("Do&myślne", QDialogButtonBox::ResetRole);
    auto *whole = new QVBoxLayout(this);
    whole->addWidget(tabs);
    whole->addWidget(buttons);

    // The defaults only fill the widgets; cancelling afterwards still leaves the printout's
    // settings as they were.
    connect(defaults, &QPushButton::clicked, this, [this] { showSettings(m_defaults); });
    // One button is enough to watch: the two exclude each other, so every change of orientation
    // toggles this one.
    connect(m_landscape, &QRadioButton::toggled, this, &TPageSeeF::showOrientation);
    connect(m_noGreys, &QCheckBox::toggled, this, [this](bool none) { showGreys(m_shown, none); });
    showSettings(m_before);
    // An upright start doesn't toggle m_landscape, so without this call the picture would stay
    // empty.
    showOrientation();
}

void TPageSeeF::showSettings(const PageSettings &s)
{
    // Set before the check box below, whose toggled signal makes showGreys read m_shown.
    m_shown = s.colours;
    MargL->setValue(s.leftMargin);
    MargP->setValue(s.rightMargin);
    MargG->setValue(s.topMargin);
    MargD->setValue(s.bottomMargin);
    (s.landscape ? m_landscape : m_portrait)->setChecked(true);
    CzcionkaComboBox->setCurrentText(s.fontName);
    if (CzcionkaComboBox->currentText() != s.fontName) { // a font that this computer shows by another
        // The missing name becomes an entry of its own, so that settings() gives it back unless
        // the user picks another font.
        CzcionkaComboBox->insertItem(0, s.fontName);
        CzcionkaComboBox->setCurrentIndex(0);
    }
    RozmiarCzcionkiEdit->setValue(s.fontSize);
    m_noGreys->setChecked(s.colours.noGreys);
    // The check box signals only a change of its state. When it stays as it was, this call is what
    // brings the new colours into the lists.
    showGreys(s.colours, s.colours.noGreys);
}

void TPageSeeF::showGreys(const PageColours &colours, bool none)
{
    const int fills[] = {colours.lightCell, colours.normalCell, colours.darkCell};
    // Indexes in colourList: 0 is "Biały", 3 is "Ciemny".
    constexpr int white = 0, dark = 3;
    for (int i = 0; i < 3; ++i) {
        m_fills[i]->setCurrentIndex(none ? white : fills[i]);
        m_fills[i]->setEnabled(!none);
    }
    m_lines->setCurrentIndex(none ? dark : colours.table);
    m_lines->setEnabled(!none);
}

void TPageSeeF::showOrientation()
{
    QPixmap picture(56, 56);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    const QSize paper = m_landscape->isChecked() ? QSize(50, 36) : QSize(36, 50);
    // Centres the sheet in the picture: a landscape one of 50 by 36 starts at 3, 10. Its bottom is
    // then 45, so the lines of text below are drawn at 17, 22, 27, 32 and 37.
    const QRect sheet(QPoint((56 - paper.width()) / 2, (56 - paper.height()) / 2), paper);
    painter.fillRect(sheet, Qt::white);
    painter.setPen(Qt::darkGray);
    painter.drawRect(sheet);
    for (int y = sheet.top() + 7; y < sheet.bottom() - 4; y += 5)
        painter.drawLine(sheet.left() + 6, y, sheet.right() - 6, y);
    // The painter has to let go of the picture before the label takes it.
    painter.end();
    m_paper->setPixmap(picture);
}

PageSettings TPageSeeF::settings() const
{
    // Starting from the old settings keeps whatever this dialog has no widget for.
    PageSettings s = m_before;
    s.leftMargin = MargL->value();
    s.rightMargin = MargP->value();
    s.topMargin = MargG->value();
    s.bottomMargin = MargD->value();
    s.landscape = m_landscape->isChecked();
    s.fontName = CzcionkaComboBox->currentText();
    s.fontSize = RozmiarCzcionkiEdit->value();
    s.colours.noGreys = m_noGreys->isChecked();
    // Without greys the lists show white and dark just for display; reading them would overwrite
    // the colours kept from m_before.
    if (!s.colours.noGreys) { // else the chosen colours wait
        s.colours.lightCell = m_fills[0]->currentIndex();
        s.colours.normalCell = m_fills[1]->currentIndex();
        s.colours.darkCell = m_fills[2]->currentIndex();
        s.colours.table = m_lines->currentIndex();
    }
    return s;
}

void TPageSeeF::accept()
{
    // The two checks return nothing that is used here, so the dialog closes whatever they find.
    const PageSettings chosen = settings();
    CheckOrientation(m_kind, chosen.landscape);
    CheckFontSize(m_kind, chosen.fontSize);
    if (chosen.colours != m_before.colours)
        InfoMsg("Zmiany w odcieniach szarości będą widoczne dopiero po ponownym przygotowaniu dokumentu");
    QDialog::accept();
}
