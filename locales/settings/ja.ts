/**
 * Japanese heading, note and sign-in prompt for the settings.
 */
export default {
  title: '設定',
  description: '変更はすぐに反映されます。',
  signInFirst: '設定を変更するにはログインしてください',
}
