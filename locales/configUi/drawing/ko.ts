/**
 * Labels the drawing toolbar in Korean. One deletedAll form serves every count, because the noun
 * stays the same beside the counter 개, as in 1개 and 3개.
 */
export default {
  title: '드로잉 도구',
  groupTooltip: '{label} · 더블클릭하면 연속 그리기',
  derivedAxisUnsupported: '이 차트 유형에서는 그릴 수 없습니다',
  collapse: '드로잉 도구 접기',
  expand: '드로잉 도구 펼치기',
  magnet: '자석',
  magnetModes: {
    off: '끄기',
    weak: '약하게',
    strong: '강하게',
  },
  lockAll: '모든 드로잉 잠금',
  deleteAll: '모든 드로잉 삭제',
  deletedAll: '드로잉 {count}개를 삭제했습니다',
  undo: '실행 취소',
  redo: '다시 실행',
}
