/**
 * Simplified Chinese texts for stopping an answer, including outcomes where it may still arrive.
 */
export default {
  admissionUnknown: '尚不确定回答是否已停止。它仍可能到达。',
  cancelFailed: '未能停止回答。它仍可能到达。',
  alreadyFinished: '回答在停止前已完成',
  beforeStart: '回答开始前已停止。问题已放回输入框。',
  partialNote: '回答在完成前已停止',
  marker: '已停止',
  settling: '正在停止…',
  confirming: '仍在等待服务器确认停止。',
}
