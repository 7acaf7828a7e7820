/**
 * Simplified Chinese chart-view texts; 标的 covers any instrument, not just a stock.
 */
export default {
  chartArea: '图表',
  brand: '澈屿',
  symbolWatermark: '{name} {code}',
  preview: '实时图表',
  switchSymbolTooltip: '切换标的',
  chooseSymbol: '选择标的',
}
