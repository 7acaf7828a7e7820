/**
 * Explains sign-in, session renewal and forced sign-out problems in Korean. Under sessionExpired
 * each reason is a single text, and under forceLogout it is a title with a message. The password
 * entries tell users that every device was signed out and that the new password is needed, whereas
 * otherLogin speaks only of this device. The suspended account entry points to support instead of
 * asking for another sign-in, since signing in again is not the remedy offered.
 */
export default {
  responseInvalid: '로그인 응답을 읽지 못했습니다. 잠시 후 다시 시도하세요.',
  dataIncomplete: '로그인 응답이 완전하지 않습니다. 잠시 후 다시 시도하세요.',
  wechatUnavailable: '지금은 WeChat 로그인을 사용할 수 없습니다. 잠시 후 다시 시도하세요.',
  ssoInvalid: '로그인 링크가 유효하지 않습니다',
  ssoNoToken: '로그인 링크를 만들지 못했습니다',
  refreshCredentialMissing: '이 기기에 로그인 정보가 없습니다. 다시 로그인하세요.',
  refreshResponseMode: '로그인 갱신 응답 형식이 올바르지 않습니다',
  refreshResponseIncomplete: '로그인 갱신 응답이 완전하지 않습니다',
  refreshStorageUnavailable: '로그인 정보를 보안 저장소에 저장하지 못했습니다. 다시 로그인하세요.',
  sessionExpired: {
    expired: '로그인이 만료되었습니다. 다시 로그인하세요.',
    revoked: '로그인이 해제되었습니다. 다시 로그인하세요.',
    passwordReset: '비밀번호가 변경되었습니다. 새 비밀번호로 다시 로그인하세요.',
    otherLogin: '다른 기기에서 로그인했습니다. 다시 로그인하세요.',
  },
  registerWithCode: '이메일이나 휴대전화으로 받은 인증번호로 가입하세요',
  forceLogout: {
    passwordReset: {
      title: '비밀번호 재설정됨',
      message: '비밀번호가 방금 재설정되어 모든 기기에서 로그아웃되었습니다. 새 비밀번호로 로그인하세요.',
    },
    passwordChange: {
      title: '비밀번호 변경됨',
      message: '비밀번호가 방금 변경되어 모든 기기에서 로그아웃되었습니다. 새 비밀번호로 로그인하세요.',
    },
    otherLogin: {
      title: '다른 기기에서 로그인됨',
      message: '계정이 다른 기기에서 로그인되어 이 기기에서 로그아웃되었습니다.',
    },
    accountSuspended: { title: '계정 정지됨', message: '이 계정은 정지되었습니다. 궁금한 점은 고객지원에 문의하세요.' },
    sessionRevoked: { title: '로그인 해제', message: '로그인 상태가 취소되었습니다. 다시 로그인하세요.' },
    default: { title: '로그인 해제', message: '다시 로그인하세요.' },
  },
}
