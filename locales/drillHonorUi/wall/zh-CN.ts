/**
 * Labels the honors list in Simplified Chinese; the 3 days in empty are fixed text.
 */
export default {
  title: '荣誉',
  all: '全部',
  collapse: '收起',
  empty: '连续练习 3 天即可获得第一个荣誉',
  recent: '新获得：{names}',
  recentSep: '、',
  detailsAria: '全部荣誉',
  periodsMore: '全部 {count} 次',
  periodsMoreDays: '全部 {count} 天',
  periodsLess: '收起',
  progress: '{name}，{value}/{next}',
}
