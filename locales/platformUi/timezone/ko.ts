/**
 * Names market time zones in Korean and lays out clock texts. Two titles add a second time,
 * Beijing or local.
 */
export default {
  beijing: '베이징 시간',
  hongKong: '홍콩 시간',
  newYork: '뉴욕 시간',
  tokyo: '도쿄 시간',
  seoul: '서울 시간',
  kolkata: '인도 시간',
  taipei: '타이베이 시간',
  beijingSecondary: '베이징 시간 {time}',
  localSecondary: '로컬 시간 {time}',
  titlePlain: '{label} {time}',
  titleWithBeijing: '{label} {time} · 베이징 시간 {beijingTime}',
  titleWithLocal: '{label} {time} · 로컬 시간 {localTime}',
}
