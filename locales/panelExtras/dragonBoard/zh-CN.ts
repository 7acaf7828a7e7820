/**
 * Simplified Chinese Dragon-Tiger list wording. The list, seat details and trader details have
 * separate failure messages, so a failed detail need not read as a failed list.
 */
export default {
  quality: {
    partial: '部分数据缺失',
    warming: '数据仍在补齐',
    stale: '显示的是较早的数据',
  },
  title: '龙虎榜',
  viewTabsAria: '龙虎榜视图',
  views: {
    daily: '每日榜单',
    'hm-radar': '游资',
    seat: '营业部',
  },
  refresh: '刷新',
  refreshedAt: '刷新 · {time} 读取',
  loginRequired: '登录后查看龙虎榜。',
  loginRequiredDetail: '登录状态已失效。',
  login: '登录',
  loadFailed: '龙虎榜加载失败',
  seatDetailLoadFailed: '席位明细加载失败',
  hmDetailLoadFailed: '游资明细加载失败',
}
