/**
 * English names of the estimated phases and the lines of their details. The percent signs are in
 * the texts, so `{avg}`, `{total}` and `{pct}` come without one.
 */
export default {
  actionAccumulation: 'Accumulation',
  actionProbe: 'Probe',
  actionShakeout: 'Shakeout',
  actionRally: 'Rally',
  actionDistribution: 'Distribution',
  detailsHeaderLine: '{action} · Confidence: {confidence}',
  detailsDurationLine: '{days} bars · Vol ratio: {ratio}',
  detailsTurnoverLine: 'Turnover rate: {avg}% per bar · {total}% in all',
  detailsPriceLine: 'Price: {from} → {to} ({pct}%)',
  disclaimer: 'Estimated from price and volume, not from real orders',
}
