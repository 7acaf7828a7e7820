/**
 * English texts for places on the boards. The `reason` texts tell why there is no place;
 * `days_one` takes no `{count}`.
 */
export default {
  title: 'Rank',
  info: 'The places on the boards of today, this week and this month.',
  infoAria: 'About these places',
  rankN: '#{n}',
  none: 'Not ranked',
  days: '{count} days',
  days_one: '1 day',
  reasonNoName: 'No board name',
  reasonOff: 'Left the boards',
  reasonDrawdown: 'Drawdown too large',
  reasonNone: 'No result',
}
