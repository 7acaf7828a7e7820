/**
 * Korean texts for choosing a replay start, by bar or by date.
 */
export default {
  clickToReplay: '시작할 봉 선택',
  orDate: '또는 날짜',
  dateAria: '리플레이 날짜',
  dateGo: '이동',
  cancelEsc: '취소(Esc)',
}
