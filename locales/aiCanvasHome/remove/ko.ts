/**
 * Korean text for deleting a canvas and undoing that. Strings that quote {name} in single quotes
 * use double-quoted literals, and 캔버스 after the name settles the particle.
 */
export default {
  confirmTitle: '캔버스 삭제',
  confirm: "'{name}' 캔버스를 삭제할까요? 결과도 함께 삭제됩니다.",
  confirmOk: '삭제',
  confirmCancel: '취소',
  removed: "'{name}' 캔버스를 삭제했습니다",
  official: '공식 캔버스는 목록 아래에서 다시 추가할 수 있습니다.',
  undo: '실행 취소',
  undone: '되돌렸습니다',
  alreadyGone: "'{name}' 캔버스는 이미 삭제되어 되돌릴 수 없습니다",
  failed: "'{name}' 캔버스를 삭제하지 못했습니다",
  running: "'{name}' 캔버스가 실행 중입니다. 끝난 뒤 삭제하세요",
}
