/**
 * Korean strength heading and the message for too few bars to judge.
 */
export default {
  label: '강도',
  unavailable: '봉이 적어 강도를 알 수 없습니다',
}
