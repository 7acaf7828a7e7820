/**
 * Japanese dialog and sheet wording; the confirm button says 実行, to carry out.
 */
export default {
  inputClear: 'クリア',
  confirmTitle: '操作の確認',
  confirmOk: '実行',
  sheetDone: '完了',
  sheetFallbackLabel: 'パネル',
}
