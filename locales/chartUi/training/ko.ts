/**
 * Korean training button texts; singleChartOnly tells the user to switch layout first.
 */
export default {
  button: '트레이닝',
  buttonTooltip: '가려진 과거 시세를 한 봉씩 거래',
  singleChartOnly: '트레이닝은 차트 하나에서만 합니다. 먼저 단일 화면으로 바꾸세요.',
}
