/**
 * Gives the Korean sign-in prompts, errors and consent text. The verb comes last, so agreement is
 * worded in termsDisclaimer, whose opening particle attaches to riskDisclaimer.
 */
export default {
  enterPassword: '비밀번호를 입력하세요',
  loginFailed: '로그인하지 못했습니다',
  loginFailedNetwork: '로그인하지 못했습니다. 네트워크를 확인하고 다시 시도하세요.',
  securityCheck: '보안 확인',
  generating: '보안 확인 준비 중…',
  captchaRetry: '보안 확인 다시 불러오기',
  termsRead: '본인은 ',
  termsAnd: ' 및 ',
  riskDisclaimer: '위험 고지',
  termsDisclaimer: '에 동의하며, 투자 권유가 아님을 이해했습니다.',
}
