/**
 * Names trading styles in Traditional Chinese, with a hint per style key. Gains and losses have
 * their own totals, apart from all trades.
 */
export default {
  aria: '交易風格',
  patient: '耐心持有',
  quick: '快進快出',
  runs_profits: '讓獲利奔跑',
  cuts_losses: '果斷停損',
  builds_up: '分批建倉',
  full_size: '重倉出擊',
  hint: {
    patient: '{total} 筆交易中有 {count} 筆持有較久',
    quick: '{total} 筆交易中有 {count} 筆很快平倉',
    runs_profits: '{total} 筆獲利中有 {count} 筆大於所冒風險',
    cuts_losses: '{total} 筆虧損中有 {count} 筆控制得很小',
    builds_up: '{total} 筆交易中有 {count} 筆分批建倉',
    full_size: '{total} 筆交易中有 {count} 筆動用大部分資金',
  },
}
