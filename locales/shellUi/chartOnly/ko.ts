/**
 * Korean chart-view texts, where 종목 stands for the instrument in both picker strings.
 */
export default {
  chartArea: '차트',
  brand: 'Kestrune',
  symbolWatermark: '{name} {code}',
  preview: '실시간 차트',
  switchSymbolTooltip: '종목 변경',
  chooseSymbol: '종목 선택',
}
