/**
 * Japanese texts for the question input and bar selection; `cancelSelect` ends the selecting,
 * while `clearBars` removes bars already chosen.
 */
export default {
  unavailable: 'エージェントに接続できません',
  notOpen: 'エージェントは現在質問を受け付けていません',
  connecting: 'エージェントに接続中…',
  reviewContext: '質問の後にチャートが変わった可能性があります。もう一度質問する前に確認してください。',
  selecting: '質問したいローソク足をドラッグして選択',
  question: '質問',
  placeholder: 'チャートについて質問',
  selectBars: 'ローソク足を選択',
  cancelSelect: '選択をやめる',
  clearBars: 'このローソク足を外す',
  send: '送信',
  stop: '回答を停止',
}
