export default { locked: '가격제한 상태라 체결되지 않습니다', noExits: '빠른 거래에는 손절과 익절이 없습니다' }
