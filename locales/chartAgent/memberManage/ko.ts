/**
 * Korean texts for bulk drawing changes and settings changes. The price color phrases are short
 * fragments that fit {colors}, as in 등락 색상: 상승 빨강, and take no full stop.
 */
export default {
  undoUnavailable: '이 변경은 여기에서 되돌릴 수 없습니다',
  drawing: {
    bulk: {
      removeType: '{type} 모두 삭제: {count}개',
      removeAll: '여기 드로잉 모두 삭제: {count}개',
      updateType: '{type} 모두 변경({count}개): {changes}',
      updateAll: '여기 드로잉 모두 변경({count}개): {changes}',
      note: '차트의 실행 취소로 되돌릴 수 있습니다.',
      outcome: '{count}개 변경됨',
    },
  },
  kind: {
    settings: '설정',
  },
  settings: {
    aria: '설정 변경',
    apply: '변경',
    undoTitle: '이전 설정으로 되돌립니다',
    theme: '테마: {theme}',
    priceColors: '등락 색상: {colors}',
    priceRedUp: '상승 빨강',
    priceGreenUp: '상승 초록',
    priceCustom: '상승 {up}, 하락 {down}',
    chartType: '차트 종류: {type}',
  },
}
