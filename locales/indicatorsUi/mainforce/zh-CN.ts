/**
 * Simplified Chinese phase names and detail lines. `{days}` counts bars, and the percent signs are
 * part of the texts, not of the values.
 */
export default {
  actionAccumulation: '吸筹',
  actionProbe: '试盘',
  actionShakeout: '洗盘',
  actionRally: '拉升',
  actionDistribution: '出货',
  detailsHeaderLine: '{action} · 置信度: {confidence}',
  detailsDurationLine: '持续 {days} 根 · 量比: {ratio}',
  detailsTurnoverLine: '平均换手率: {avg}% · 累计: {total}%',
  detailsPriceLine: '价格: {from} → {to}（{pct}%）',
  disclaimer: '依据量价推算，并非真实委托',
}
