export default {
  unsavedTitle: '스크립트가 저장되지 않았습니다',
  unsavedDefaultMessage: '계속하면 변경 내용이 사라집니다.',
  continue: '계속',
  continueEditing: '계속 편집',
  draftReason: "'{title}' 스크립트",
  title: '스크립트 스튜디오',
  loadFailed: '스크립트 스튜디오를 불러오지 못했습니다',
  resize: '스크립트 스튜디오 높이',
  saveSettings: '설정 저장',
  importWarning: 'import는 이름이 일치하는 내장 라이브러리와 저장하거나 설치한 라이브러리만 찾습니다.',
  dismiss: '닫기',
}
