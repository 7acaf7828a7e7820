/**
 * Traditional Chinese phase names and detail lines. `{days}` counts bars, and the percent signs
 * are part of the texts, not of the values.
 */
export default {
  actionAccumulation: '吸籌',
  actionProbe: '試盤',
  actionShakeout: '洗盤',
  actionRally: '拉抬',
  actionDistribution: '出貨',
  detailsHeaderLine: '{action} · 可信度: {confidence}',
  detailsDurationLine: '持續 {days} 根 · 量比: {ratio}',
  detailsTurnoverLine: '平均週轉率: {avg}% · 累計: {total}%',
  detailsPriceLine: '價格: {from} → {to}（{pct}%）',
  disclaimer: '依據量價推算，並非真實委託',
}
