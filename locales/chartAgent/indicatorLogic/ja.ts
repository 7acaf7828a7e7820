/**
 * Japanese indicator and script messages. paramOutOfRange puts {name} before {param}, the reverse
 * of English, which works because placeholders are filled by name.
 */
export default {
  noParam: '{name}に{key}というパラメーターはありません',
  paramOutOfRange: '{name}の{param}にこの値は使えません',
  unknownIndicator: 'このインジケーターはありません',
  notOpen: 'このインジケーターはチャートにありません',
  openTwice: 'チャートに同じインジケーターが複数あります',
  closeFailed: 'インジケーターを削除できませんでした',
  noParams: '変更する内容がありません',
  scriptNotFound: 'スクリプトはもうありません',
  scriptNotOpen: 'このスクリプトはチャートにありません',
  scriptOpenFailed: 'スクリプトを追加できませんでした',
  scriptParams: 'スクリプトはスクリプトスタジオで変更します',
}
