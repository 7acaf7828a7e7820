/**
 * Simplified Chinese texts for starting a structure analysis, with a shorter caption.
 */
export default {
  caption: '多个周期的方向、强度与关键位',
  title: '一键分析结构',
  captionShort: '一次看多个周期',
  serverNote: '由 Agent 自行读取 K 线',
}
