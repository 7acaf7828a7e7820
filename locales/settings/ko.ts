/**
 * Korean heading, note and sign-in prompt for the settings.
 */
export default {
  title: '설정',
  description: '변경 사항은 바로 적용됩니다.',
  signInFirst: '설정을 변경하려면 로그인하세요',
}
