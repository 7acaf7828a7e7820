/**
 * Builds Japanese data notices from two parts; the base texts leave out 。 because the templates
 * put it after {base}.
 */
export default {
  basePartial: '一部のデータがありません',
  baseError: 'データを読み込めませんでした',
  baseStale: '以前のデータを表示しています',
  loginExpired: '{base}。もう一度ログインしてください。',
  marketUnavailable: '{base}。この市場は現在利用できません。',
  serviceRetry: '{base}。自動的に再試行します。',
  partialRetry: '{base}。自動的に再試行します。',
}
