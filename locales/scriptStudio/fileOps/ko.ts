export default {
  loadTemplateDirtyMessage: '다른 스크립트를 불러오면 편집기 내용이 바뀌고 변경 내용이 사라집니다.',
  load: '불러오기',
  importDirtyMessage: '파일을 가져오면 편집기 내용이 바뀌고 변경 내용이 사라집니다.',
  import: '가져오기',
  newDirtyMessage: '새 스크립트를 만들면 편집기가 비워지고 변경 내용이 사라집니다.',
  new: '새 스크립트',
  newBlankLog: '빈 스크립트를 만들었습니다',
  customSuffix: ' (사용자 지정)',
  enterScriptName: '스크립트 이름을 입력하세요',
  exportSuccess: '스크립트를 내보냈습니다',
  importInvalidFormat: '내보낸 스크립트 파일이 아닙니다. 코드는 편집기에 붙여 넣으세요.',
}
