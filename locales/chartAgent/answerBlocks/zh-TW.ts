/**
 * Traditional Chinese CSV source and date lines, plus reasons an instrument switch is refused.
 */
export default {
  csv: {
    source: '來源：{sources}',
    asOf: '截至 {asOf}',
  },
  instrument: {
    replay: '回放期間不能切換標的',
    noChart: '還沒有開啟圖表',
  },
}
