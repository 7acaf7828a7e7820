export default {
  day: '1天',
  fiveDays: '5天',
  month: '1个月',
  threeMonths: '3个月',
  sixMonths: '6个月',
  yearToDate: 'YTD',
  year: '1年',
  threeYears: '3年',
  fiveYears: '5年',
  all: '全部',
  custom: '自定义',
}
