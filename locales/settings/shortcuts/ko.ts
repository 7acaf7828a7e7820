/**
 * Korean shortcut texts; 동작 after {label} avoids a particle that depends on its ending.
 */
export default {
  unbound: '지정 안 함',
  issueReserved: '이 키는 {reservation} 용도로 예약되어 있습니다',
  issueConflict: "'{label}' 동작에서 사용 중입니다",
  searchPlaceholder: '동작 또는 키 검색',
  searchAria: '단축키 검색',
  empty: '일치하는 단축키가 없습니다',
}
