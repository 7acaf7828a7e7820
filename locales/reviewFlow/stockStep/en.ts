export default {
  watchSource: {
    sector: 'Sector',
    dragon: 'Dragon-Tiger list',
    opportunity: 'Opportunity search',
    news: 'News',
    watchlist: 'Watchlist',
    chart: 'Chart',
    manual: 'Added by hand',
  },
}
