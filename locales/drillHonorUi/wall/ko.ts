/**
 * Labels the honors list in Korean; periodsMore counts times, while periodsMoreDays counts days.
 */
export default {
  title: '명예',
  all: '전체',
  collapse: '접기',
  empty: '첫 명예는 3일 연속이면 받을 수 있습니다',
  recent: '새로 획득: {names}',
  recentSep: ', ',
  detailsAria: '모든 명예',
  periodsMore: '{count}회 모두',
  periodsMoreDays: '{count}일 모두',
  periodsLess: '접기',
  progress: '{name}, {value}/{next}',
}
