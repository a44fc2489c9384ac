#pragma once

/// Makes the five documents of fixed assets known: their card KS, and OT, LT, WT and PT of their operations. They are
/// printed for the row on which the window of assets or operations stands:
///
///     ShowPrintout(PrintDocument(AssetForm::OT, {}, &dataModule<TSrDM>().tblOperacST));
void RegisterFixedAssetTemplates();

namespace AssetForm {
enum : int { OT = 202, LT = 203, PT = 205, KS = 206, WT = 207 };
} // namespace AssetForm
