/**
 * Korean dialog and sheet wording; confirmTitle is a heading, not a question.
 */
export default {
  inputClear: '지우기',
  confirmTitle: '작업 확인',
  confirmOk: '확인',
  sheetDone: '완료',
  sheetFallbackLabel: '패널',
}
