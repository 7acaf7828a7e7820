/**
 * Simplified Chinese chart grid texts, covering cells with and without an instrument.
 */
export default {
  multiLayoutAria: '多图布局',
  cellLabel: '图表 {index}',
  emptyTitle: '尚未选择标的',
  chooseInstrument: '选择标的',
  instrumentAria: '{name}，切换标的',
}
