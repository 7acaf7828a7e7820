/**
 * Simplified Chinese headings for the day's notes; opportunity is worded as a pool.
 */
export default {
  today: '当日笔记',
  section: {
    market: '大盘',
    sector: '板块',
    opportunity: '机会池',
    news: '资讯',
    stock: '观察股',
    holdings: '持仓',
    conclusion: '今日结论',
    plan: '明日计划',
  },
}
