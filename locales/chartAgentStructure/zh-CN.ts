/**
 * Simplified Chinese preset question and as-of dates; {date} must survive edits, and asOfForming
 * marks an unclosed bar.
 */
export default {
  presetQuestion: '分析这张图的走势结构',
  asOfForming: '{date}，尚未收盘',
  asOfClose: '{date} 收盘',
}
