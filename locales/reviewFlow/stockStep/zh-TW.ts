export default {
  watchSource: {
    sector: '板塊',
    dragon: '龍虎榜',
    opportunity: '選股',
    news: '新聞',
    watchlist: '自選股',
    chart: '圖表',
    manual: '手動加入',
  },
}
