/**
 * Labels the honors list in Japanese; recentSep is 、 with no space, unlike the English one.
 */
export default {
  title: '称号',
  all: 'すべて',
  collapse: '閉じる',
  empty: '最初の称号は3日連続で獲得できます',
  recent: '新着：{names}',
  recentSep: '、',
  detailsAria: 'すべての称号',
  periodsMore: '{count}回すべて',
  periodsMoreDays: '{count}日すべて',
  periodsLess: '閉じる',
  progress: '{name}、{value}/{next}',
}
