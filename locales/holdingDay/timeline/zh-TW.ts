/**
 * Traditional Chinese texts for recorded days; `changes` tells closed from reduced holdings.
 */
export default {
  empty: '還沒有紀錄',
  count: '{n} 檔持股',
  changes: '新增 {added} · 出清 {cleared} · 加碼 {increased} · 減碼 {reduced}',
  more: '更早的紀錄',
  failed: '歷史紀錄載入失敗',
}
