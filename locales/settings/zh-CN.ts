/**
 * Simplified Chinese heading, note and sign-in prompt for the settings.
 */
export default {
  title: '设置',
  description: '更改会立即生效。',
  signInFirst: '登录后可更改设置',
}
