/**
 * Simplified Chinese labels for one round's facts; `{n}` stands inside the phrase.
 */
export default {
  round: '第 {n} 回合',
  side: '方向',
  entryPrice: '入场',
  exitPrice: '出场',
  size: '仓位',
  tradeReturn: '单笔收益率',
  accountReturn: '账户收益率',
  holdingBars: '持有 K 线数',
}
