/**
 * Traditional Chinese preset question and as-of dates; both date texts need the {date} slot.
 */
export default {
  presetQuestion: '分析這張圖的走勢結構',
  asOfForming: '{date}，尚未收盤',
  asOfClose: '{date} 收盤',
}
