export default {
  logoutCredentialFailed: '이 기기에서 로그인 정보를 삭제하지 못했습니다. 다시 시도하거나 앱을 다시 시작하세요.',
}
