/**
 * Labels the research menu in Korean, with its volume profile.
 */
export default {
  researchTools: '분석',
  ariaLabel: '분석 도구',
  inUse: '사용 중',
  volumeProfileLabel: '매물대',
  volumeProfile: '가격대별 거래량',
}
