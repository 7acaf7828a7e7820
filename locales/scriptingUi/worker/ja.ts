/**
 * Japanese notices for script runs that could not start, were cancelled or failed.
 */
export default {
  envUnavailable: 'この環境ではスクリプトを実行できません。ページを再読み込みしてください。',
  cancelled: '実行をキャンセルしました。',
  isolatedFailed: 'スクリプトを実行できませんでした：{msg}',
}
