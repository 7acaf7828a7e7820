/**
 * Korean fallback names and error texts for sign-out, templates and chart imports. The counter
 * follows {limit} directly, so 10 reads "10개"; importedSuffix has no leading space.
 */
export default {
  logoutCredentialFailed: '이 기기에서 로그인 정보를 삭제하지 못했습니다. 다시 시도하거나 앱을 다시 시작하세요.',
  importedSuffix: '(가져옴)',
  groupUnnamed: '이름 없는 그룹',
  templateUnnamed: '이름 없는 템플릿',
  templateInvalidFormat: '템플릿 파일 형식이 아닙니다',
  templateIncomplete: '템플릿 데이터가 완전하지 않습니다',
  templateTooLarge: '템플릿에는 지표를 최대 {limit}개까지 담을 수 있습니다',
  jsonParseFailed: 'JSON을 해석하지 못했습니다',
  exportParseFailed: '파일을 해석하지 못했습니다',
  exportInvalidJson: 'JSON 형식이 올바르지 않습니다',
  exportInvalidFile: '차트 내보내기 파일이 아닙니다',
}
