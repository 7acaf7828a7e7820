/**
 * Korean texts for unsaved changes, help labels and failed requests. Signing out, closing and
 * reloading share the hint and the buttons, so these name none of the three. `{name}` must stay as
 * it is.
 */
export default {
  exitGuard: {
    badge: '미저장',
    logoutTitle: '로그아웃 전에 저장할까요?',
    logoutDescription: '로그아웃하려고 하지만 저장하지 않은 변경 사항이 있습니다.',
    closeTitle: '닫기 전에 저장할까요?',
    closeDescription: '창을 닫으려고 하지만 저장하지 않은 변경 사항이 있습니다.',
    reloadTitle: '새로고침 전에 저장할까요?',
    reloadDescription: '페이지를 새로고침하려고 하지만 저장하지 않은 변경 사항이 있습니다.',
    hint: '버린 변경 사항은 복구할 수 없습니다.',
    cancel: '취소',
    discard: '버리기',
    saveAndContinue: '저장 후 계속',
    saveFailed: '저장하지 못해 그대로 열어 두었습니다',
  },
  indicatorTooltip: {
    helpAria: '{name} 설명',
  },
  apiError: {
    tooManyRequests: '요청이 너무 많습니다. 잠시 후 다시 시도하세요.',
    serverError: '서버에 문제가 있습니다. 잠시 후 다시 시도하세요.',
    networkFailed: '서버에 연결할 수 없습니다. 네트워크를 확인하세요.',
    generic: '요청에 실패했습니다',
  },
}
