export default {
  day: '1天',
  fiveDays: '5天',
  month: '1個月',
  threeMonths: '3個月',
  sixMonths: '6個月',
  yearToDate: 'YTD',
  year: '1年',
  threeYears: '3年',
  fiveYears: '5年',
  all: '全部',
  custom: '自訂',
}
