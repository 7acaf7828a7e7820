/**
 * Korean texts for arena attempts. `dots` puts `{max}` first: 2 used of 3 reads 3번 중 2번 사용, so
 * names decide, not order.
 */
export default {
  rechallenge: '다시 도전, {left}번 남음',
  rechallengeTitle: '문제 {no}번을 시작할까요?',
  rechallengeConfirm: '더 나빠도 {current} 대신 새 성적이 반영됩니다.',
  rechallengeOk: '문제 시작',
  currentScore: '현재 성적',
  dots: '{max}번 중 {used}번 사용',
  badge: '아레나 문제 {no}',
  rules: '성적이 더 낮아도 그날 가장 최근에 끝낸 문제가 반영됩니다.',
  officialRule: '문제 길이는 {length}입니다. 하루가 끝날 때까지 마치지 않으면 그 시점에서 끝납니다.',
  practiceRule: '이미 풀어 본 문제라 연습이며 순위에 반영되지 않습니다.',
  officialLocked: '종목과 날짜는 하루가 끝난 뒤 공개됩니다.',
  challenging: '넘어설 기록',
}
