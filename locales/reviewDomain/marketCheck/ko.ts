/**
 * Korean market checklist questions; breakout asks about leaving a key level, in either direction.
 */
export default {
  breakout: '지수가 거래량을 동반해 주요 지점을 벗어났는가?',
  breadth: '상승·하락 종목 수가 지수 방향을 뒷받침하는가?',
  sectorFollow: '강한 섹터가 이어지고 있는가?',
  riskSignal: '위험 신호가 있는가?',
}
