#pragma once

#include "entries/vatstatus.h"
#include "tax/vatue.h"

/// What the VAT registers say of the period's transactions with firms in other EU countries, one row for each VAT
/// number and kind, however the number was typed. Services count since 2010.
QList<EuSummary> euSummariesOf(const DeclarationPeriod &period);
/// Whether the VAT-UE of that day tells of a month and not of a quarter: since 2017 every firm files it so, before as
/// its card says.
bool filesEuSummariesMonthly(QDate day);
/// The names of those contractors in it whose VAT number nobody entered.
QStringList euContractorsWithoutNumber(const DeclarationPeriod &period);
