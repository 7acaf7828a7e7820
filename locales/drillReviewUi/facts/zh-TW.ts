/**
 * Traditional Chinese labels for one round's facts, such as 第 2 回合 for `{n}` 2.
 */
export default {
  round: '第 {n} 回合',
  side: '方向',
  entryPrice: '進場',
  exitPrice: '出場',
  size: '部位',
  tradeReturn: '單筆報酬率',
  accountReturn: '帳戶報酬率',
  holdingBars: '持有 K 棒數',
}
