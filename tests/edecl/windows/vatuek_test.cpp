#include "base/countries.h"
#include "edecl/windows/vatuek.h"
#include "support/scripted_messages.h"
#include <QApplication>
#include <QSpinBox>
#include <QTabWidget>
#include <QTableView>
#include <QTest>
#include <gtest/gtest.h>

static const QList<EuContractorName> contractors{{"Müller GmbH", {17, "DE 1"}}, {"Łoś & Fils", {8, "FR 2"}}};
static const QList<EuCorrection> stored{
    {EuTransaction::Service, EuContractor{8, "FR 2"}, {17, "DE 1"}, 5_zl, 7_zl},
    {EuTransaction::Delivery, EuContractor{17, "DE 1"}, {17, "DE 1"}, 1000.4_zl, 1500.5_zl, true}};

TEST(VATUEK, TakesACorrectionByKeyboard)
{
    ScriptedMessages user;
    TfrmVATUEK form(2010, contractors, stored);
    form.show();
    auto *table = qobject_cast<QTableView *>(form.findChild<QTabWidget *>()->widget(1));
    form.findChild<QTabWidget *>()->setCurrentWidget(table);
    const auto type = [&](int column, const char *text) {
        table->setCurrentIndex(table->model()->index(0, column));
        QTest::keyClick(table, Qt::Key_F2);
        QWidget *editor = table->viewport()->findChildren<QWidget *>(Qt::FindDirectChildrenOnly).last();
        QTest::keyClicks(editor, text);
        QTest::keyClick(editor, Qt::Key_Return);
        QCoreApplication::processEvents(); // the cell closes,
        QCoreApplication::processEvents(); // then it is told what was refused
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    type(CorrectionModel::Contractor, "M");
    type(CorrectionModel::CountryBefore, "F");
    type(CorrectionModel::NipBefore, "FR9");
    type(CorrectionModel::After, "1.234"); // thousands or grosze? Neither
    EXPECT_TRUE(user.take().startsWith("E Kwota \"1.234\" ma"));
    type(CorrectionModel::Before, "12,5");
    type(CorrectionModel::After, "x"); // no amount: stays 0
    EXPECT_TRUE(user.take().startsWith("E Niedozwolona liczba"));
    table->setCurrentIndex(table->model()->index(0, CorrectionModel::Triangular));
    QTest::keyClick(table, Qt::Key_Space);

    const QList<EuCorrection> rows = form.corrections();
    ASSERT_EQ(rows.size(), 3);
    EXPECT_EQ(rows[0].before, 1000.4_zl);
    EXPECT_EQ(rows[1].kind, EuTransaction::Acquisition);
    EXPECT_EQ(rows[1].contractor->nip, "DE 1");
    EXPECT_EQ(euCountryCode(*rows[1].contractorBefore.country) + rows[1].contractorBefore.nip, "FIFR9");
    EXPECT_EQ(rows[1].before, 12.5_zl);
    EXPECT_EQ(rows[1].after, 0_zl);
    EXPECT_TRUE(rows[1].triangular);

    QApplication::setActiveWindow(&form);
    table->setFocus();
    QTest::keyClick(table, Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(form.corrections().size(), 2);
    EXPECT_EQ(TfrmVATUEK(2009, contractors, stored).findChild<QTabWidget *>()->count(), 2);
}
