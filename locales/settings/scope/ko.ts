/**
 * Korean tags for how far a setting reaches, kept short as labels.
 */
export default {
  device: '이 기기',
  account: '계정',
  allCharts: '모든 차트',
  desktopOnly: '데스크톱 전용',
}
