/**
 * Korean phase names and detail lines. `{days}` counts bars, and the percent signs already stand
 * after `{avg}`, `{total}` and `{pct}`.
 */
export default {
  actionAccumulation: '매집',
  actionProbe: '시험 매매',
  actionShakeout: '물량 털기',
  actionRally: '끌어올리기',
  actionDistribution: '분산',
  detailsHeaderLine: '{action} · 신뢰도: {confidence}',
  detailsDurationLine: '{days}봉 · 거래량 비율: {ratio}',
  detailsTurnoverLine: '평균 회전율: {avg}% · 누적: {total}%',
  detailsPriceLine: '가격: {from} → {to} ({pct}%)',
  disclaimer: '가격과 거래량으로 추정한 값이며 실제 주문이 아닙니다',
}
