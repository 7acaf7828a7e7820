/**
 * Traditional Chinese texts for arena attempts. `rules` tells that the newest finished question
 * counts, and `rechallengeConfirm` warns of it before the start.
 */
export default {
  rechallenge: '再次挑戰，剩 {left} 次',
  rechallengeTitle: '開始第 {no} 題？',
  rechallengeConfirm: '新成績將取代 {current}，即使更差。',
  rechallengeOk: '開始題目',
  currentScore: '目前成績',
  dots: '已用 {used}/{max} 次',
  badge: '擂台第 {no} 題',
  rules: '當天以最近完成的一題為準，即使成績更差。',
  officialRule: '題目共 {length}。當天結束時仍未完成的，按當時的狀態結束。',
  practiceRule: '這道題你已經做過，現在是練習，不計名次。',
  officialLocked: '標的和日期在當天結束後公布。',
  challenging: '待超越',
}
