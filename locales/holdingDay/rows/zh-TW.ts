/**
 * Traditional Chinese texts for the rows to be recorded; `conflict` lists differing `{values}`.
 */
export default {
  codeHint: '600519.SH',
  title: '{day} 待記錄的持股',
  unverified: '依相近的名稱辨識',
  conflict: '多張截圖讀數不同：{values}',
  quantityOf: '{name}的數量',
  costOf: '{name}的成本',
}
