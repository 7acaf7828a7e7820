/**
 * Labels the honors list in Traditional Chinese; the 3 days in empty are fixed text.
 */
export default {
  title: '榮譽',
  all: '全部',
  collapse: '收起',
  empty: '連續練習 3 天即可獲得第一個榮譽',
  recent: '新獲得：{names}',
  recentSep: '、',
  detailsAria: '全部榮譽',
  periodsMore: '全部 {count} 次',
  periodsMoreDays: '全部 {count} 天',
  periodsLess: '收起',
  progress: '{name}，{value}/{next}',
}
