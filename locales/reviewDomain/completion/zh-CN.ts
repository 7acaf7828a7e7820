/**
 * Simplified Chinese hints and evidence for five steps; stocks are counted with 只 and news items
 * with 条.
 */
export default {
  stepHint: {
    market: '完成检查清单',
    sector: '从板块中观察至少 1 只',
    dragon: '从龙虎榜中观察至少 1 只',
    news: '至少处理 1 条资讯',
    stock: '至少收敛保留 1 只，建议目标 5~10 只',
  },
  evidence: {
    marketChecked: '检查清单已完成',
    sectorWatch: '板块观察 {count} 只',
    dragonWatch: '龙虎榜观察 {count} 只',
    newsHandled: '已处理资讯 {count} 条',
    stockConverged: '收敛保留 {count} 只',
  },
}
