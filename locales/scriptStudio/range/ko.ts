export default {
  day: '1일',
  fiveDays: '5일',
  month: '1개월',
  threeMonths: '3개월',
  sixMonths: '6개월',
  yearToDate: '연초 이후',
  year: '1년',
  threeYears: '3년',
  fiveYears: '5년',
  all: '전체',
  custom: '사용자 지정',
}
