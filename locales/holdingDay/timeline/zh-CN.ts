/**
 * Simplified Chinese texts for recorded days; `changes` tells closed from reduced holdings.
 */
export default {
  empty: '还没有记录',
  count: '{n} 只持仓',
  changes: '新增 {added} · 清仓 {cleared} · 加仓 {increased} · 减仓 {reduced}',
  more: '更早的记录',
  failed: '历史记录加载失败',
}
