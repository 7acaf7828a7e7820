/**
 * Simplified Chinese texts for choosing timeframes and reporting how far they agree. split sets
 * {longer} directly against its direction, so the values need no space. The limit of five is fixed
 * text in pickCaption.
 */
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
  menu: {
    pick: '选择周期后分析',
    pickCaption: '一次最多五个周期',
  },
  picker: {
    title: '分析周期',
    aria: '周期',
    unavailable: '这个标的没有{interval}',
    atLeastOne: '至少保留一个周期',
    status: '已选 {count} 个，关键位来自{primary}',
    primaryTitle: '关键位所用周期',
    start: '开始分析',
  },
  entry: { pickAria: '选择周期，当前为 {summary}' },
}
