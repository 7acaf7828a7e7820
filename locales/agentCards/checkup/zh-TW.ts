/**
 * Traditional Chinese texts for checking the watchlist or the group `{name}`.
 */
export default {
  question: '檢查我的自選股：今天有哪些值得留意的變化？',
  questionGroup: '檢查自選群組「{name}」：今天有哪些值得留意的變化？',
  entry: '檢查自選股',
  hint: '今天誰動得最多，誰在高低點',
  menu: '檢查哪些？',
  all: '全部自選股',
}
