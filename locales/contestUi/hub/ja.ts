/**
 * Words the contest page in Japanese, including the notice for no contests.
 */
export default {
  title: 'コンテスト',
  back: '戻る',
  disabled: '現在コンテストはありません',
}
