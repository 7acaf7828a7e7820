/**
 * Korean canvas editor text; the noun 블록 follows {name}, so the particle need not match the name's
 * last sound.
 */
export default {
  unsaved: "캔버스 '{name}'",
  name: '캔버스 이름',
  params: '블록 설정',
  undo: '실행 취소',
  undoFull: "캔버스가 가득 차 '{name}' 블록을 되돌릴 수 없습니다",
  saved: '저장됨',
  dirty: '저장 안 됨',
  saving: '저장 중…',
  saveFailed: '저장 실패',
  result: '결과 보기',
  blockRemoved: '{name} 블록을 뺐습니다',
}
