/**
 * Japanese texts of a holding's menu; the entries are nested under `menu`.
 */
export default {
  menuAria: '{name}の操作',
  menu: {
    trades: '取引履歴',
  },
}
