/**
 * Names trading styles in Simplified Chinese, with a hint per style key. The total precedes the
 * count, so the placeholders must not be swapped.
 */
export default {
  aria: '交易风格',
  patient: '耐心持有',
  quick: '快进快出',
  runs_profits: '让利润奔跑',
  cuts_losses: '果断止损',
  builds_up: '分批建仓',
  full_size: '重仓出击',
  hint: {
    patient: '{total} 笔交易中有 {count} 笔持有较久',
    quick: '{total} 笔交易中有 {count} 笔很快平仓',
    runs_profits: '{total} 笔盈利中有 {count} 笔大于所冒风险',
    cuts_losses: '{total} 笔亏损中有 {count} 笔控制得很小',
    builds_up: '{total} 笔交易中有 {count} 笔分批建仓',
    full_size: '{total} 笔交易中有 {count} 笔动用大部分资金',
  },
}
