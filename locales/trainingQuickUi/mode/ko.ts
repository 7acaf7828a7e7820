/**
 * Labels the quick and planned trade styles of training in Korean.
 */
export default {
  aria: '거래 방식',
  quick: '빠른',
  plan: '계획',
  quickHint: '이 봉의 종가에 체결',
  planHint: '진입, 손절, 익절을 먼저 정합니다',
  lockedHint: '거래가 끝날 때까지 바꿀 수 없습니다',
}
