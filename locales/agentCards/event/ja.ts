/**
 * Japanese labels for agent card events; {label} passes through without added wording.
 */
export default {
  backtestScript: 'スクリプトをバックテストしました',
  clicked: '{label}',
  markOnChart: 'チャートに節目を表示',
  runScript: 'スクリプトを実行しました',
  source: '回答',
  sourceTitle: 'その回答へ移動',
}
