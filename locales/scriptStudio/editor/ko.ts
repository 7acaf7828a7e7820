export default {
  unsavedTitle: '스크립트가 저장되지 않았습니다',
  unsavedDefaultMessage: '계속하면 변경 내용이 사라집니다.',
  continue: '계속',
  continueEditing: '계속 편집',
  draftReason: "'{title}' 스크립트",
}
