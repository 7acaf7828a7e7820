/**
 * Traditional Chinese chart grid texts, covering cells with and without an instrument.
 */
export default {
  multiLayoutAria: '多圖版面',
  cellLabel: '圖表 {index}',
  emptyTitle: '尚未選擇標的',
  chooseInstrument: '選擇標的',
  instrumentAria: '{name}，切換標的',
}
