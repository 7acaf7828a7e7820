/**
 * Words the Japanese verdict on out-of-sample window tests. Named slots let {windows} come before
 * {profitable}: 8 and 5 read "8ウィンドウ中5件". The short risk words suit {risk}, and {first} follows 。,
 * so it should be a full sentence.
 */
export default {
  recSharpeDecayHigh: '検証期間でシャープレシオが大きく低下しており、過剰最適化の兆候があります。',
  recSharpeDecayMedium: '検証期間でシャープレシオがやや低下しています。',
  recConsistencyLow: '成績がウィンドウ間で安定していません。',
  recParamDrift: '最良の値がウィンドウごとに大きく変わります。',
  recEfficiencyLow:
    '効率が低い状態です。学習期間の1本あたりの利益が検証期間にあまり残らないか、もともと利益がありません。',
  recFewOosTrades:
    '検証期間の取引が少なく判断できません。各期間はウォームアップなしで始まるため、期間の長いインジケーターが大半の足を使っている可能性があります。',
  recStable: '検証期間でも成績は維持されました。将来を保証するものではありません。',
  riskHigh: '高',
  riskMedium: '中',
  riskLow: '低',
  summaryFewTrades: '検証期間で取引があったのは{windows}ウィンドウ中{traded}件だけで、値を評価するには少なすぎます。',
  summary:
    '{windows}ウィンドウ中{profitable}件が検証期間で利益となり、合計収益率は{oosReturn}%です。効率{efficiency}、平均シャープ低下率{sharpeDecay}%、一貫性{consistency}、安定性{stability}。過剰最適化のリスク：{risk}。{first}',
}
