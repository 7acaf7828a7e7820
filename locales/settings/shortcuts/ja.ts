/**
 * Japanese shortcut texts; {label} names the action that already holds the key.
 */
export default {
  unbound: '未設定',
  issueReserved: 'このキーは{reservation}に使われています',
  issueConflict: '「{label}」で使用中です',
  searchPlaceholder: '操作またはキーで検索',
  searchAria: 'ショートカットを検索',
  empty: '該当するショートカットがありません',
}
