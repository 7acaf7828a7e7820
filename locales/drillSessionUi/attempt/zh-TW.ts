export default {
  rechallenge: '再次挑戰，剩 {left} 次',
  rechallengeTitle: '開始第 {no} 題？',
  rechallengeConfirm: '新成績將取代 {current}，即使更差。',
  rechallengeOk: '開始題目',
  currentScore: '目前成績',
  dots: '已用 {used}/{max} 次',
  badge: '擂台第 {no} 題',
}
