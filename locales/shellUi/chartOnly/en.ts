/**
 * English chart-view texts; the watermark joins {name} and {code} with one space.
 */
export default {
  chartArea: 'Chart',
  brand: 'Kestrune',
  symbolWatermark: '{name} {code}',
  preview: 'Live chart',
  switchSymbolTooltip: 'Change instrument',
  chooseSymbol: 'Choose instrument',
}
