/**
 * English labels for the market data cited behind an answer: its quality, source, price adjustment
 * and last bar. bars_one holds the singular, since the bars template would give "1 bars" for a
 * count of 1.
 */
export default {
  aria: 'Market data behind the answer',
  bars: '{count} bars',
  detail: '{source}, read at {time}',
  barBoundary: 'last bar ends {time} ({timezone})',
  quality: {
    partial: 'Partial',
    stale: 'Stale',
    unavailable: 'Unavailable',
    unknown: 'Unknown',
    complete: 'Complete',
  },
  source: {
    market: 'Market data',
    web: 'Web',
    news: 'News',
    financial: 'Company accounts',
    data: 'Data',
  },
  bars_one: '1 bar',
  adjustment: {
    raw: 'Unadjusted',
    qfq: 'Forward-adjusted',
    hfq: 'Back-adjusted',
  },
}
