export default {
  day: '1D',
  fiveDays: '5D',
  month: '1M',
  threeMonths: '3M',
  sixMonths: '6M',
  yearToDate: 'YTD',
  year: '1Y',
  threeYears: '3Y',
  fiveYears: '5Y',
  all: 'All',
  custom: 'Custom',
}
