export default {
  watchSource: {
    sector: 'セクター',
    dragon: '龍虎榜',
    opportunity: 'スクリーニング',
    news: 'ニュース',
    watchlist: 'ウォッチリスト',
    chart: 'チャート',
    manual: '手動で追加',
  },
}
