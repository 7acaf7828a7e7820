/**
 * Traditional Chinese texts of a holding's menu, with entries nested under `menu`.
 */
export default {
  menuAria: '{name}的操作',
  menu: {
    trades: '交易紀錄',
  },
}
