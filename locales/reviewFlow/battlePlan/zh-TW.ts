/**
 * Traditional Chinese texts for saving the battle plan as a picture; posterWatchMeta with 4 stocks
 * reads "計畫內 4 檔".
 */
export default {
  exportPoster: '儲存為圖片',
  exportFailed: '圖片產生失敗，請重試。',
  posterBrandSub: '作戰單',
  posterMarketCap: '市場情緒',
  posterScoreCap: '情緒分',
  posterMainlineMeta: '所選個股所在板塊',
  posterWatchTitle: '關注個股',
  posterWatchMeta: '計畫內 {count} 檔',
  posterFollowCta: '複盤今天，計畫明天',
  posterFollowSub: '由 Kestrune 每日複盤產生',
  posterSiteLabel: '官網',
  disclaimer: '個人計畫，不構成投資建議。',
}
