/**
 * Japanese texts for saving the trading plan as a picture; the poster entries are its captions,
 * and spaces surround {count} in posterWatchMeta.
 */
export default {
  exportPoster: '画像として保存',
  exportFailed: '画像を作成できませんでした。もう一度お試しください。',
  posterBrandSub: '売買プラン',
  posterMarketCap: '市場の雰囲気',
  posterScoreCap: 'ムードスコア',
  posterMainlineMeta: '選んだ銘柄の業種',
  posterWatchTitle: '注目銘柄',
  posterWatchMeta: 'プラン内 {count} 銘柄',
  posterFollowCta: '今日を振り返り、明日に備える',
  posterFollowSub: 'Kestrune の毎日の振り返りで作成',
  posterSiteLabel: 'ウェブサイト',
  disclaimer: '個人の計画であり、投資助言ではありません。',
}
