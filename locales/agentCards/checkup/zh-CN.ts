/**
 * Simplified Chinese texts for checking the watchlist or the group `{name}`.
 */
export default {
  question: '检查我的自选股：今天有哪些值得留意的变化？',
  questionGroup: '检查自选分组「{name}」：今天有哪些值得留意的变化？',
  entry: '检查自选股',
  hint: '今天谁动得最多，谁在高低点',
  menu: '检查哪些？',
  all: '全部自选股',
}
