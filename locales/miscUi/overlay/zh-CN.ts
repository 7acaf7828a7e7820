/**
 * Simplified Chinese dialog and sheet wording; confirmTitle names the step, confirmOk accepts it.
 */
export default {
  inputClear: '清空',
  confirmTitle: '确认操作',
  confirmOk: '确认',
  sheetDone: '完成',
  sheetFallbackLabel: '面板',
}
