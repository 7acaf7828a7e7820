/**
 * Traditional Chinese shortcut texts; {reservation} completes the sentence, so it should be a
 * phrase.
 */
export default {
  unbound: '未設定',
  issueReserved: '此按鍵已保留用於{reservation}',
  issueConflict: '已被「{label}」使用',
  searchPlaceholder: '搜尋操作或按鍵',
  searchAria: '搜尋快速鍵',
  empty: '沒有符合的快速鍵',
}
