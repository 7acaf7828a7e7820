/**
 * Japanese introductory notice, with separate texts for confirmed and direct changes.
 */
export default {
  aria: 'はじめに',
  confirm: '確認なしにワークスペースを変更することはありません。',
  confirmDirect: 'チャートの変更はすぐに反映され、元に戻せます。それ以外は確認してから実行します。',
  dismiss: '閉じる',
}
