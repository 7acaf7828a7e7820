export default {
  unbound: '未設定',
  issueReserved: '此按鍵已保留用於{reservation}',
  issueConflict: '已被「{label}」使用',
}
