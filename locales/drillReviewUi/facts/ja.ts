/**
 * Japanese labels for one round's facts; `{n}` directly follows the word.
 */
export default {
  round: 'ラウンド{n}',
  side: '方向',
  entryPrice: 'エントリー',
  exitPrice: 'エグジット',
  size: 'サイズ',
  tradeReturn: '取引収益率',
  accountReturn: '口座収益率',
  holdingBars: '保有した足の数',
}
