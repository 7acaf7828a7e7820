export default {
  basis: '以{interval}为准',
  asOfBar: '{date} {time}',
  primary: '主周期',
  forming: '尚未收盘',
  rowAsOf: '截至 {time}',
  join: '、',
  resonance: {
    single: '只读取了{interval}',
    all: '{intervals}一致：{shared}',
    split: '{longer}{longerDirection}，{shorter}{shorterDirection}',
    mixed: '各周期方向不一：{counts}',
    count: '{count} 个{direction}',
  },
}
