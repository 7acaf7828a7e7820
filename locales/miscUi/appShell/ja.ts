/**
 * Japanese names for the app's areas, written as katakana loanwords.
 */
export default {
  accountCenter: 'アカウント',
  workspace: 'ワークスペース',
  training: 'トレーニング',
}
