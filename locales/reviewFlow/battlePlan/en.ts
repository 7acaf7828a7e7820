/**
 * English texts for saving the battle plan as a picture. The poster entries are captions inside
 * that picture, {count} is the number of stocks in the plan, and the disclaimer says it is not
 * advice.
 */
export default {
  exportPoster: 'Save as a picture',
  exportFailed: 'The picture could not be made. Try again.',
  posterBrandSub: 'Battle plan',
  posterMarketCap: 'Market mood',
  posterScoreCap: 'Mood score',
  posterMainlineMeta: 'Where the chosen stocks are',
  posterWatchTitle: 'Stocks to watch',
  posterWatchMeta: '{count} in the plan',
  posterFollowCta: 'Review the day, plan the next one',
  posterFollowSub: 'Made with the daily review of Kestrune',
  posterSiteLabel: 'Website',
  disclaimer: 'A personal plan. Not investment advice.',
}
