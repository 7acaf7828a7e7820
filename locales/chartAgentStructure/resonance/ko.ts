/**
 * Korean texts on timeframe agreement; {outlier} is the differing timeframe's direction.
 */
export default {
  all: '모든 주기 일치: {direction}',
  higher: '긴 주기는 {direction}, 가장 짧은 주기는 {outlier}',
  lower: '짧은 주기는 {direction}, 가장 긴 주기는 {outlier}',
  mixed: '주기별 방향이 다릅니다',
  unknown: '주기에 공통된 방향이 없습니다',
}
