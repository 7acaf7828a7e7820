/**
 * Simplified Chinese messages for an unsettled question; the other failure asks for retyping.
 */
export default {
  lockedHere: '上一个问题还没有结果。结果确定后即可继续提问。',
  failedOnServer: '回答未能完成。问题已放回输入框。',
  failedOnServerAsk: '回答未能完成。请重新提问。',
}
