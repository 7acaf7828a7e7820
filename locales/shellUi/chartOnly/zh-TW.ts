/**
 * Traditional Chinese chart-view texts, with the watermark pattern identical to the other
 * languages.
 */
export default {
  chartArea: '圖表',
  brand: '澈嶼',
  symbolWatermark: '{name} {code}',
  preview: '即時圖表',
  switchSymbolTooltip: '切換標的',
  chooseSymbol: '選擇標的',
}
