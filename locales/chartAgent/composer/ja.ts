export default {
  unavailable: 'エージェントに接続できません',
  notOpen: 'エージェントは現在質問を受け付けていません',
  connecting: 'エージェントに接続中…',
  reviewContext: '質問の後にチャートが変わった可能性があります。もう一度質問する前に確認してください。',
  selecting: '質問したいローソク足をドラッグして選択',
}
