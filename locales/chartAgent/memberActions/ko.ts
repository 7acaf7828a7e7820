/**
 * Korean texts for the card that edits the member's drawings. The {value} templates cover color,
 * size and price, the on and off pairs cover switches; text is double-quoted because it wraps the
 * value in single quotes.
 */
export default {
  kind: {
    drawingEdit: '내 드로잉',
  },
  drawing: {
    aria: '드로잉 변경',
    summary: '드로잉 {count}개',
    apply: '변경',
    applyRemove: '삭제',
    remove: '{type} 삭제',
    update: '{type} 변경',
    note: '차트의 실행 취소로 되돌릴 수 있습니다.',
    unchanged: '변경된 내용 없음',
    patch: {
      color: '색상 {value}',
      lineStyle: '선 종류 {value}',
      lineWidth: '두께 {value}',
      fillColor: '채우기 {value}',
      fillOpacity: '채우기 불투명도 {value}',
      extendLeft: {
        on: '왼쪽 연장',
        off: '왼쪽 연장 안 함',
      },
      extendRight: {
        on: '오른쪽 연장',
        off: '오른쪽 연장 안 함',
      },
      fontSize: '글자 크기 {value}',
      text: "텍스트 '{value}'",
      price: '가격 {value}',
      visible: {
        on: '표시',
        off: '숨김',
      },
      locked: {
        on: '잠금',
        off: '잠금 해제',
      },
    },
  },
}
