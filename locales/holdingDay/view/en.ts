/**
 * English texts of a holding's menu; the entries are nested under `menu`.
 */
export default {
  menuAria: 'Actions for {name}',
  menu: {
    trades: 'Trade history',
  },
}
