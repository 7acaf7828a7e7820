/**
 * Traditional Chinese dialog and sheet wording; the clear button reads 清除 here.
 */
export default {
  inputClear: '清除',
  confirmTitle: '確認操作',
  confirmOk: '確認',
  sheetDone: '完成',
  sheetFallbackLabel: '面板',
}
