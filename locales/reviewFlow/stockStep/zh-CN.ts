export default {
  watchSource: {
    sector: '板块',
    dragon: '龙虎榜',
    opportunity: '选股',
    news: '新闻',
    watchlist: '自选股',
    chart: '图表',
    manual: '手动添加',
  },
}
