/**
 * Japanese texts for holdings on a past day, rebuilt from the current trade records; beforeBasis
 * covers a day before a holding's records begin.
 */
export default {
  title: '{date}の保有銘柄',
  help: '現在の取引記録から再現しています。',
  noRecords: 'この日の保有記録はありません',
  unknownBasis: 'この日の状況は不明',
  quantityCost: '{quantity}株、取得単価{cost}',
  soldOut: '売却済み',
  beforeBasis: 'この銘柄の記録はこの日より後に始まります。',
  conflict: 'この日までの記録に矛盾があります。取引を確認してください。',
  atTheTime: '保有{quantity}、取得単価{cost} · 実現損益{realized} · 配当{dividends}',
  afterSale: '実現損益{realized} · 配当{dividends}',
}
