/**
 * Korean notices that training blocks the Agent and replay blocks one-click analysis.
 */
export default {
  trainingPaused: '트레이닝 중에는 에이전트를 사용할 수 없습니다.',
  oneClickUnavailable: '리플레이 중에는 원클릭 분석을 사용할 수 없습니다.',
}
