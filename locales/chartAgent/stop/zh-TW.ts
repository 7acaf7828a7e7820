/**
 * Traditional Chinese texts for stopping an answer, including outcomes where it may still arrive.
 */
export default {
  admissionUnknown: '尚不確定回答是否已停止。它仍可能送達。',
  cancelFailed: '未能停止回答。它仍可能送達。',
  alreadyFinished: '回答在停止前已完成',
  beforeStart: '回答開始前已停止。問題已放回輸入框。',
  partialNote: '回答在完成前已停止',
  marker: '已停止',
  settling: '正在停止…',
  confirming: '仍在等待伺服器確認停止。',
}
