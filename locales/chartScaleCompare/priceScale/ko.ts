/**
 * Korean price scale texts; percent changes are measured from the first bar on screen.
 */
export default {
  groupAria: '가격축',
  log: '로그',
  logTitle: '로그 스케일',
  logTooltip: '로그 스케일: 같은 등락률을 같은 높이로 표시',
  percent: '%',
  percentTitle: '퍼센트 스케일',
  percentTooltip: '퍼센트 스케일: 화면 첫 봉 대비 등락률',
  logDesc: '같은 등락률을 같은 높이로 표시',
  percentDesc: '화면의 첫 봉 대비 등락률',
}
