export default {
  watchSource: {
    sector: 'Sector',
    dragon: 'Dragon-Tiger list',
    opportunity: 'Stock screen',
    news: 'News',
    watchlist: 'Watchlist',
    chart: 'Chart',
    manual: 'Added by hand',
  },
}
