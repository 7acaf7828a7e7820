/**
 * Shared Korean table wording; the year leads the period, as in 2024 1분기.
 */
export default {
  loadFailed: '불러오지 못했습니다',
  reportPeriod: '기간',
  date: '날짜',
  name: '이름',
  volume: '거래량',
  amount: '거래대금',
  buy: '매수',
  sell: '매도',
  ratio: '비율',
  change: '변동',
  periods: {
    q1: '{year} 1분기',
    half: '{year} 반기',
    q3: '{year} 3분기',
    full: '{year} 연간',
  },
}
