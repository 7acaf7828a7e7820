/**
 * Simplified Chinese reasons why a range cannot be selected: interval or instrument.
 */
export default {
  selectionInterval: '当前周期不支持框选区间，请切换到这个标的支持的周期。',
  selectionMarket: '这个标的暂不支持框选区间，请直接提问。',
}
