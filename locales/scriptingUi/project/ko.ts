/**
 * Explains an empty result in Korean, keeping unfilled entries apart from absent signals.
 */
export default {
  noFillDetail: '진입 주문은 있었지만 거래가 이루어지지 않았습니다.',
  noEntry: '이 기간에는 진입 신호가 없었습니다.',
}
