#include "data/windows/parameters.h"

#include "base/clock.h"
#include "base/dates.h"
#include "base/files.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "data/dm.h"
#include "data/parameters.h"
#include "network/windows/onlineservice.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/windows/statuspanels.h"
#include "ui/windows/windowmenus.h"
#include "users/rights.h"
#include <QBoxLayout>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>

static TdtmParam &module()
{
    return dataModule<TdtmParam>();
}

void checkForNewParameters()
{
    const QDate today = Clock::today();
    const QString folder = TdtmParam::serviceFolder();
    if (folder.isEmpty() || !groupAllows("NA_PS")
        || today <= ProgIniReadDate(u"Serwis", u"ParametrySprawdzono", today.addDays(-1)))
        return;
    ProgIniWriteDate(u"Serwis", u"ParametrySprawdzono", today);
    download(folder, [](const QByteArray &listing, const QString &fault) {
        if (fault.isEmpty() && isDatabaseOpen()) // else tomorrow again: nobody asked
            module().offerSets(listing, false);
    });
}

TParametryF::TParametryF(QWidget *parent) : TLPRForm(parent), m_outdated(new QLabel)
{
    setObjectName("ParametryF");
    setWindowTitle("Parametry naliczania");
    HelpTopic = "1403";
    Table = &module().tblParam;
    IniSection = "Param";
    IniKind = 2;
    NeedsFirm = false;
    IndexLocked = true;
    StatusBar->hide();
    LGrid->setColumns({{"Od", 90},
                       {"Do", 90},
                       {"Aktywny", 65},
                       {"Procent1", 80},
                       {"Prog1", 90},
                       {"Procent2", 80},
                       {"Podst_wlasciciel_ER", 100, "Podstawa e-r"},
                       {"Podst_wlasciciel_Z", 120, "Podstawa zdrow."}});
    LGrid->doubleClick = [this] { module().activateSet((*Table)["@I"].asInteger()); };
    addButton({.icon = "download",
               .hint = "Pobieranie parametrów z serwisu",
               .click = [] { module().DownloadParams(); },
               .always = true,
               .onEntry = false});
    m_outdated->setWordWrap(true);
    m_outdated->setMargin(8);
    static_cast<QBoxLayout *>(ListPanel->layout())->insertWidget(0, m_outdated);

    addControl("Okr&es od", new QzDBDate(Source, "Od"));
    addControl("Okres &do", m_end = new QzDBDate(Source, "Do"));
    makePages();
}

/// Fields by the labels of their columns.
QWidget *TParametryF::block(const QString &title, const QString &fields, int columns)
{
    QList<EntryField> entries;
    for (const QString &name : fields.split(u' ')) {
        const Field &field = (*Table)[name];
        const char *label = m_texts.emplace_back(field.label().toUtf8()).constData();
        entries.append(EntryField{label, m_texts.emplace_back(name.toUtf8()).constData()});
    }
    return entryFields().block(entries, columns, title);
}

void TParametryF::makePages()
{
    QStringList numbered, teachers, office;
    for (int i = 1; i <= 20; ++i)
        numbered << "P" + QString::number(i);
    for (int level = 1; level <= 4; ++level)
        for (int grade = 1; grade <= 4; ++grade)
            teachers << QString("TN%1%2").arg(level).arg(grade);
    for (int category = 1; category <= 18; ++category)
        office << "AO" + QString::number(category);
    const auto shown = [this](const char *field) { return shownField(Source, field); };
    auto *contributions = new QGroupBox("Składki dla właścicieli");
    auto *rows = new QFormLayout(contributions);
    rows->addRow("Ubezp.społeczne", shown("Ub.społ.wł."));
    rows->addRow("Ubezp.społeczne od obniżonej podstawy", shown("Ub.społ.wł._o"));
    rows->addRow("Ubezp.zdrowotne", shown("Ub.zdrow.wł."));
    rows->addRow("Ubezp.zdrow.odliczane", shown("Ub.zdrow.wł.odliczane"));

    m_pages = tabsOf(
        {{column({block("Skala podatkowa", "Procent1 Prog1 Procent2 Prog2 Procent3 Kwota_ulgi_roczna Kwota_ulgi", 2),
                  block("Inne podatki", "ProcentCIT Ryczalt Ryczalt_zagr Dywidenda Wygrane", 2)}),
          "&Podatek"},
         {column({beside(block("NORMALNE", "Podst_wlasciciel_ER Podst_wlasciciel_CW Podst_wlasciciel_Z"),
                         block("OBNIŻONE", "Podst_wlasciciel_ER_o Podst_wlasciciel_CW_o")),
                  contributions, block("", "Ogr_podst_wym Podst_skl_wych Wskaznik_waloryzacji")}),
          "Podstawy &ZUS"},
         {column({block("",
                        "Proc_skladki_E_zakl Proc_skladki_E_prac Proc_skladki_R_zakl Proc_skladki_R_prac "
                        "Proc_skladki_Ch Proc_skladki_W Proc_skladki_Z Proc_skladki_Z_odl Proc_skladki_FP "
                        "Proc_skladki_FGSP")}),
          "&Składki ZUS"},
         {column({block("Stawki za 1 km przebiegu",
                        "Stawka_do900_km Stawka_pow900_km Stawka_motocykl_km Stawka_motorower_km", 2),
                  block("Stawki za 100 km przebiegu",
                        "Stawka_do_900_ccm Stawka_pow_900_ccm Stawka_motocykl Stawka_motorower", 2),
                  block("", "Prog_reklamy Min_kraj Przec_wynagr Sred_zakl Proc_sred_zakl Swiadcz_urlop", 2),
                  block("Wynagrodz. młodocianych", "Wyn_uczniow_1 Wyn_uczniow_2 Wyn_uczniow_3", 3)}),
          "&Inne"},
         {column({block("",
                        "Kwota_piel _1_i_2_dziecko _3_dziecko Kazde_nast Kwota_wych Kwota_samotnie Kwota_porod "
                        "Rehabilit_5 Rehabilit_pow Rozproku Naukawszkole_zakw Naukawszkole_dojazd")}),
          "Zasi&łki ZUS"},
         {column({block("", "K_podst K_podwyz K_um_zlec_proc K_um_dzielo_proc K_prawa_autor_proc Prog_nal_kosztow")}),
          "Koszty &uzyskania"},
         {column({block("", numbered.join(u' '), 2)}), "Dodatko&we"},
         {m_school = column({block("Tabela nauczycieli", teachers.join(u' '), 4),
                             block("Tabela administracji/obsługi", office.join(u' '), 3), block("", "Najn_staz")}),
          "Sz&koła"}});
    addControl({}, m_pages);
}

void TParametryF::FormShow()
{
    m_pages->setCurrentIndex(0);
    m_pages->setTabVisible(m_pages->indexOf(m_school), DM().CurrentFirmValue("Rodzaj jednostki").toInt() == 1);
    TLPRForm::FormShow();
    Table->last();
}

void TParametryF::followRow()
{
    TLPRForm::followRow();
    const QDate end = database().value(R"(SELECT "Do" FROM bin."PARAM" ORDER BY "Od" DESC LIMIT 1)").toDate();
    m_outdated->setVisible(Table->isEmpty() || (end.isValid() && end < Clock::today()));
    m_outdated->setText(
        (Table->isEmpty() ? "Nie ma żadnych parametrów."
                          : "Parametry kończą się " + dateToDMY(end)
                 + ". Późniejsze podatki i składki byłyby liczone według nieaktualnych kwot.")
        + " Nowy zestaw dodaje klawisz Insert; można go też pobrać (przycisk) albo wczytać z pliku (menu "
          "podręczne).");
}

/// Whoever comes to an open end finds one proposed: with the third month.
bool TParametryF::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_end && event->type() == QEvent::FocusIn && Table->isEditing())
        if (const QDate begin = (*Table)["Od"].asDate(); begin.isValid() && (*Table)["Do"].isNull())
            (*Table)["Do"] = QDate(begin.year(), begin.month(), 1).addMonths(3).addDays(-1);
    return TLPRForm::eventFilter(watched, event);
}

void TParametryF::tableMessage(QzTable &table, TableMessage message)
{
    if (message == TableMessage::BeforePost)
        m_inserting = table.state() == DatasetState::Insert;
    TLPRForm::tableMessage(table, message);
    if (message == TableMessage::AfterPost && std::exchange(m_inserting, false)
        && userAgrees("Czy uaktywnić nowy zestaw parametrów ?"))
        module().activateSet(table.lastPosted());
}

void TParametryF::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    if (session().diagnostics)
        addFirstEntry(*GridPopupMenu, "Eksportuj parametry do plików tekstowych", [this] { writeFiles(); });
    addFirstEntry(*GridPopupMenu, "Wczytaj parametry z pliku", [this] { readFile(); });
    addFirstEntry(*GridPopupMenu, "Pobieranie parametrów z serwisu", [] { module().DownloadParams(); });
}

void TParametryF::readFile()
{
    const QString file =
        QFileDialog::getOpenFileName(this, "Plik z parametrami naliczania", {}, "Parametry naliczania (*.txt *.TXT)");
    if (!file.isEmpty())
        module().ImportParamFile(::readFile(file));
}

void TParametryF::writeFiles()
{
    const PositionKept quiet(*Table);
    for (Table->first(); !Table->eof(); Table->next())
        replaceFile(folderForFiles() + '/' + parameterFileName((*Table)["Od"].asDate(), (*Table)["Do"].asDate()),
                    parameterFileOf(*Table));
    InfoMsg("OK. Parametry wyeksportowane");
}
