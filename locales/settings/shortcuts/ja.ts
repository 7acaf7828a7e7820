export default {
  unbound: '未設定',
  issueReserved: 'このキーは{reservation}に使われています',
  issueConflict: '「{label}」で使用中です',
}
