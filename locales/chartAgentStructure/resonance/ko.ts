export default {
  all: '모든 시간대 일치: {direction}',
  higher: '긴 시간대는 {direction}, 가장 짧은 시간대는 {outlier}',
  lower: '짧은 시간대는 {direction}, 가장 긴 시간대는 {outlier}',
  mixed: '시간대별 방향이 다릅니다',
  unknown: '시간대에 공통된 방향이 없습니다',
}
