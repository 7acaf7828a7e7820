/**
 * Holds the Korean messages for password checks, sign-in state and sign-in links. The forced group
 * pairs a title with a message for three reasons a device was signed out: access revoked, password
 * changed, or a sign-in elsewhere. The last two also tell users what to do if it was not them. The
 * limits of 8 and 128 are fixed in the text and must follow the enforced range.
 */
export default {
  passwordMinLength: '비밀번호는 8자 이상이어야 합니다',
  passwordMaxLength: '비밀번호는 128자 이하여야 합니다',
  passwordWhitespace: '비밀번호에는 공백을 사용할 수 없습니다',
  passwordNeedsLetter: '비밀번호에 영문자를 포함하세요',
  passwordNeedsDigit: '비밀번호에 숫자를 포함하세요',
  loginRequired: '먼저 로그인하세요',
  nicknameRequired: '닉네임을 입력하세요',
  superseded: '로그인 상태가 바뀌어 작업을 취소했습니다',
  actionFailed: '작업을 완료하지 못했습니다. 다시 시도하세요.',
  acknowledged: '확인',
  sessionExpiredTitle: '로그인 만료',
  sessionExpiredMessage: '로그아웃되었습니다. 다시 로그인하면 작업 공간으로 돌아갑니다.',
  forced: {
    revokedTitle: '로그인 해제',
    revokedMessage: '이 기기에서 로그아웃되었습니다. 다시 로그인하면 작업 공간으로 돌아갑니다.',
    passwordTitle: '비밀번호 변경됨',
    passwordMessage:
      '이 기기에서 로그아웃되었습니다. 새 비밀번호로 로그인하세요. 직접 변경하지 않았다면 바로 비밀번호를 재설정하세요.',
    otherLoginTitle: '다른 기기에서 로그인됨',
    otherLoginMessage: '이 기기에서 로그아웃되었습니다. 본인이 아니라면 다시 로그인한 후 비밀번호를 변경하세요.',
  },
  tokenPersistWarningTitle: '보안 저장소를 사용할 수 없습니다',
  tokenPersistStoreSetDetail: '로그인 정보를 이 기기에 저장하지 못했습니다. 다시 시작하면 로그인이 필요할 수 있습니다.',
  tokenPersistDeleteDetail:
    '이 기기의 로그인 정보를 읽거나 삭제하지 못했습니다. 앱을 다시 시작한 후 로그인 상태를 확인하세요.',
  handoff: {
    title: '이 링크로 로그인할까요?',
    message: '링크를 만든 계정으로 로그인합니다. 이 기기의 작업 공간이 해당 계정에 동기화될 수 있습니다.',
    detail: '본인의 링크인 경우에만 계속하세요.',
    confirm: '로그인',
    expired: '로그인 링크가 만료되었거나 이미 사용되었습니다',
  },
}
