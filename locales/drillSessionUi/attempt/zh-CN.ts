export default {
  rechallenge: '再次挑战，剩 {left} 次',
  rechallengeTitle: '开始第 {no} 题？',
  rechallengeConfirm: '新成绩将取代 {current}，即使更差。',
  rechallengeOk: '开始题目',
  currentScore: '当前成绩',
  dots: '已用 {used}/{max} 次',
  badge: '擂台第 {no} 题',
}
