/**
 * Words the Simplified Chinese verdict on out-of-sample window tests. recSharpeDecayHigh warns of
 * fitted history, while recSharpeDecayMedium just notes the drop. The text already has % after
 * {oosReturn} and {sharpeDecay}, so values come without it.
 */
export default {
  recSharpeDecayHigh: '样本外夏普比率大幅衰减，参数可能只是拟合了历史。',
  recSharpeDecayMedium: '样本外夏普比率有明显衰减。',
  recConsistencyLow: '各窗口的表现不能持续。',
  recParamDrift: '最优参数在各窗口间变化很大。',
  recEfficiencyLow: '前推效率偏低：样本内每根 K 线的盈利在样本外所剩不多，或样本内本就没有盈利。',
  recFewOosTrades: '样本外交易太少，难以判断。每段都没有预热，长周期指标可能占去大部分 K 线。',
  recStable: '样本外表现保持稳定，但不代表未来。',
  riskHigh: '高',
  riskMedium: '中',
  riskLow: '低',
  summaryFewTrades: '{windows} 个窗口中只有 {traded} 个在样本外有交易，次数太少，无法判断参数好坏。',
  summary:
    '{windows} 个窗口中有 {profitable} 个在样本外盈利，总收益率 {oosReturn}%。前推效率 {efficiency}，平均夏普衰减 {sharpeDecay}%，一致性 {consistency}，参数稳定性 {stability}。过拟合风险：{risk}。{first}',
}
