/**
 * Traditional Chinese texts for choosing timeframes and reporting how far they agree. split sets
 * {longer} directly against its direction, so the values need no space. The limit of five is fixed
 * text in pickCaption.
 */
export default {
  basis: '以{interval}為準',
  asOfBar: '{date} {time}',
  primary: '主週期',
  forming: '尚未收盤',
  rowAsOf: '截至 {time}',
  join: '、',
  resonance: {
    single: '只讀取了{interval}',
    all: '{intervals}一致：{shared}',
    split: '{longer}{longerDirection}，{shorter}{shorterDirection}',
    mixed: '各週期方向不一：{counts}',
    count: '{count} 個{direction}',
  },
  menu: {
    pick: '選擇週期後分析',
    pickCaption: '一次最多五個週期',
  },
  picker: {
    title: '分析週期',
    aria: '週期',
    unavailable: '這個標的沒有{interval}',
    atLeastOne: '至少保留一個週期',
    status: '已選 {count} 個，關鍵價位來自{primary}',
    primaryTitle: '關鍵價位所用週期',
    start: '開始分析',
  },
  entry: { pickAria: '選擇週期，目前為 {summary}' },
}
