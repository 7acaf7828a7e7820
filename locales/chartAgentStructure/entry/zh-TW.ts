/**
 * Traditional Chinese texts for starting a structure analysis, with a shorter caption.
 */
export default {
  caption: '多個週期的方向、強度與關鍵價位',
  title: '一鍵分析結構',
  captionShort: '一次看多個週期',
  serverNote: '由 Agent 自行讀取 K 棒',
}
