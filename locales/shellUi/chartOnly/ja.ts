/**
 * Japanese chart-view texts; {name} and {code} keep their Latin names inside the watermark.
 */
export default {
  chartArea: 'チャート',
  brand: '澈嶼',
  symbolWatermark: '{name} {code}',
  preview: 'リアルタイムチャート',
  switchSymbolTooltip: '銘柄を変更',
  chooseSymbol: '銘柄を選択',
}
