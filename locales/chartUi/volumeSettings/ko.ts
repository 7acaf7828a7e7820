/**
 * Korean volume settings labels; period is the moving average's length, 기간.
 */
export default {
  title: '거래량 설정',
  ma: '이동평균선',
  period: '기간',
}
