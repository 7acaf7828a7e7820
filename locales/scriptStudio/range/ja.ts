export default {
  day: '1日',
  fiveDays: '5日',
  month: '1か月',
  threeMonths: '3か月',
  sixMonths: '6か月',
  yearToDate: '年初来',
  year: '1年',
  threeYears: '3年',
  fiveYears: '5年',
  all: '全期間',
  custom: 'カスタム',
}
