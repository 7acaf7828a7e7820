/**
 * Wording for the Dragon-Tiger list panel: data quality notes, three views, refreshing, sign-in
 * and load failures. The keys under quality and views act as identifiers, so translate the values
 * and leave 'hm-radar' quoted for its hyphen.
 */
export default {
  quality: {
    partial: 'Some of the data is missing',
    warming: 'More data is on its way',
    stale: 'Older data is shown',
  },
  title: 'Dragon-Tiger list',
  viewTabsAria: 'Views of the list',
  views: {
    daily: 'Daily list',
    'hm-radar': 'Hot money',
    seat: 'Branches',
  },
  refresh: 'Refresh',
  refreshedAt: 'Refresh · read at {time}',
  loginRequired: 'Sign in to see the Dragon-Tiger list.',
  loginRequiredDetail: 'Your session has ended.',
  login: 'Sign in',
  loadFailed: 'Failed to load the Dragon-Tiger list',
  seatDetailLoadFailed: 'Failed to load the seats',
  hmDetailLoadFailed: "Failed to load the trader's deals",
}
