/**
 * Korean texts for watchlist groups; {name} precedes the verb, unlike in English.
 */
export default {
  sheetTitle: '{name} 그룹',
  emptyDesc: '아직 그룹이 없습니다. 아래에서 만드세요.',
  renameAria: '{name} 이름 변경',
  delete: '삭제',
  deleteAria: '{name} 삭제',
  deleteConfirm: '삭제 확인',
  namePlaceholder: '새 그룹',
  create: '만들기',
}
