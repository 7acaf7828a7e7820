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
}
