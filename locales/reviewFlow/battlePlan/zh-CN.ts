/**
 * Simplified Chinese texts for saving the battle plan as a picture; posterWatchMeta with 4 stocks
 * reads "计划内 4 只".
 */
export default {
  exportPoster: '保存为图片',
  exportFailed: '图片生成失败，请重试。',
  posterBrandSub: '作战单',
  posterMarketCap: '市场情绪',
  posterScoreCap: '情绪分',
  posterMainlineMeta: '所选个股所在板块',
  posterWatchTitle: '关注个股',
  posterWatchMeta: '计划内 {count} 只',
  posterFollowCta: '复盘今天，计划明天',
  posterFollowSub: '由 Kestrune 每日复盘生成',
  posterSiteLabel: '官网',
  disclaimer: '个人计划，不构成投资建议。',
}
