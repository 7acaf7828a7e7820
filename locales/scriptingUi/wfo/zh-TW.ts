/**
 * Words the Traditional Chinese verdict on out-of-sample window tests. recFewOosTrades gives a
 * cause too: segments start without warm-up, so a long indicator may consume most bars before it
 * can signal.
 */
export default {
  recSharpeDecayHigh: '樣本外夏普比率大幅衰減，參數可能只是擬合了歷史。',
  recSharpeDecayMedium: '樣本外夏普比率有明顯衰減。',
  recConsistencyLow: '各區間的表現無法持續。',
  recParamDrift: '最佳參數在各區間之間變化很大。',
  recEfficiencyLow: '前推效率偏低：樣本內每根 K 棒的獲利在樣本外所剩不多，或樣本內本就沒有獲利。',
  recFewOosTrades: '樣本外交易太少，難以判斷。每段都沒有預熱，長週期指標可能佔去大部分 K 棒。',
  recStable: '樣本外表現保持穩定，但不代表未來。',
  riskHigh: '高',
  riskMedium: '中',
  riskLow: '低',
  summaryFewTrades: '{windows} 個區間中只有 {traded} 個在樣本外有交易，次數太少，無法判斷參數好壞。',
  summary:
    '{windows} 個區間中有 {profitable} 個在樣本外獲利，總報酬率 {oosReturn}%。前推效率 {efficiency}，平均夏普衰減 {sharpeDecay}%，一致性 {consistency}，參數穩定性 {stability}。過度擬合風險：{risk}。{first}',
}
