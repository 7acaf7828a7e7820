/**
 * Traditional Chinese messages for an unsettled question; the other failure asks for retyping.
 */
export default {
  lockedHere: '上一個問題還沒有結果。結果確定後即可繼續提問。',
  failedOnServer: '回答未能完成。問題已放回輸入框。',
  failedOnServerAsk: '回答未能完成。請重新提問。',
}
