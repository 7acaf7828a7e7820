/**
 * Explains in Korean a locked price and the missing exits.
 */
export default { locked: '가격제한으로 체결 불가', noExits: '빠른 거래에는 손절과 익절이 없습니다' }
