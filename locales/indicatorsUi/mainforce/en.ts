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
}
