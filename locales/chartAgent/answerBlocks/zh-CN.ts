/**
 * Simplified Chinese CSV source and date lines, plus reasons an instrument switch is refused.
 */
export default {
  csv: {
    source: '来源：{sources}',
    asOf: '截至 {asOf}',
  },
  instrument: {
    replay: '回放期间不能切换标的',
    noChart: '还没有打开图表',
  },
}
