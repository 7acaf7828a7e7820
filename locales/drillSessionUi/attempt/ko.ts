export default {
  rechallenge: '다시 도전, {left}번 남음',
  rechallengeTitle: '문제 {no}번을 시작할까요?',
  rechallengeConfirm: '더 나빠도 {current} 대신 새 성적이 반영됩니다.',
  rechallengeOk: '문제 시작',
  currentScore: '현재 성적',
  dots: '{max}번 중 {used}번 사용',
  badge: '아레나 문제 {no}',
}
