/**
 * Korean texts of a holding's menu; the entries are nested under `menu`.
 */
export default {
  menuAria: '{name} 작업',
  menu: {
    trades: '거래 내역',
  },
}
