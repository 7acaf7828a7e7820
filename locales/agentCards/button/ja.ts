/**
 * Japanese button labels for the agent's cards; `resume` reads as "check".
 */
export default {
  details: '詳細',
  collapse: '詳細を閉じる',
  more: 'その他',
  cancel: 'キャンセル',
  undo: '元に戻す',
  cleanUp: '片付ける',
  resume: '確認',
  discard: '破棄',
  sendAgain: '再送信',
}
