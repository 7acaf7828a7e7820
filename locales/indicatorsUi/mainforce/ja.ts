/**
 * Japanese phase names and detail lines. `{days}` is followed by the counter for bars, so it is a
 * count of bars, not calendar days.
 */
export default {
  actionAccumulation: '買い集め',
  actionProbe: '打診',
  actionShakeout: 'ふるい落とし',
  actionRally: '買い上げ',
  actionDistribution: '売り抜け',
  detailsHeaderLine: '{action} · 確度: {confidence}',
  detailsDurationLine: '{days}本 · 出来高倍率: {ratio}',
  detailsTurnoverLine: '平均売買回転率: {avg}% · 累計: {total}%',
  detailsPriceLine: '価格: {from} → {to}（{pct}%）',
  disclaimer: '価格と出来高からの推定で、実際の注文ではありません',
}
