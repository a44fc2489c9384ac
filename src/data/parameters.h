#pragma once

#include "core/datamodule.h"
#include "data/parameterfile.h"
#include <QSet>

/// The calculation parameters: rates and amounts that the law changes from time to time, in sets that hold for a period
/// each (PARAM). A new set starts as a copy of the last one, on the day after it, and ends it when it is stored.
class TdtmParam : public DataModule {
public:
    TdtmParam();

    QzTable tblParam{*this, "tblParam", "PARAM"};

    /// What a column says on a day; a set with an open end holds for its year. Where no set holds that day, the latest
    /// one that began before it counts and the user is warned unless `quiet`; before the first set it is 0, and the
    /// user is told in any case. Both once a year.
    Currency ParamAtDate(const QString &column, QDate day, bool quiet = false);

    void activateSet(int id); ///< "@I"; the only one then
    /// Appends the set that a file tells. The one that begins on `known` is changed by it instead.
    void ImportParamFile(const QByteArray &file, QDate known = {});
    /// Brings the sets that the online service has and the table lacks, when the user agrees. Its address is a setting,
    /// "Parametry" in the section "Serwis" of administrator.ini; without it this throws.
    void DownloadParams();
    static QString serviceFolder(); ///< where they are listed; "" without that address
    /// Offers what that list has and the table lacks. `asked`: the user waits for an answer also when there is nothing.
    void offerSets(const QByteArray &listing, bool asked);

private:
    void newSet();
    void alignPeriodEnds();
    QList<ParameterPeriod> periods() const;
    void calculateContributions();
    void endSetBefore();

    QSet<int> m_told; ///< years with days without a set of their own; a year's tax asks for each of its months
};
