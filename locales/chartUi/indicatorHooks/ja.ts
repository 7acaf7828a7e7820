/**
 * Japanese messages for bar loading and drawing sets; historyLoadError tells the user that
 * scrolling again retries, while historyLoadFailed just reports.
 */
export default {
  renderFailed: 'ローソク足を描画できませんでした',
  historyLoadError: '過去のデータを読み込めませんでした。もう一度スクロールすると再試行します。',
  historyLoadFailed: '過去のデータを読み込めませんでした',
  historyIncomplete: '過去のデータはまだ準備中です。しばらくしてから再試行してください。',
  historyNoPage: '現在、これより前のデータはありません',
  historyNoCursor: 'これ以上のデータは見つかりませんでした',
  replaceDrawingSet: '描画セットで置き換え',
  appendDrawingSet: '描画セットを追加',
}
