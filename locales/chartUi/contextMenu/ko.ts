/**
 * Korean chart menu texts; order means the stacking sequence, not a trade order.
 */
export default {
  label: '차트 메뉴',
  copy: '복사',
  paste: '드로잉 붙여넣기',
  order: '순서',
  bringToFront: '맨 앞으로',
  sendToBack: '맨 뒤로',
  resetView: '화면 초기화',
  alertAtPrice: '이 가격에 시세 알림',
  panelSettings: '설정',
  removePanel: '보조 차트 삭제',
}
