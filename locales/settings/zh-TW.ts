/**
 * Traditional Chinese heading, note and sign-in prompt for the settings.
 */
export default {
  title: '設定',
  description: '變更會立即生效。',
  signInFirst: '登入後可變更設定',
}
