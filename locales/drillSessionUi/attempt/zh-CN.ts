/**
 * Simplified Chinese texts for arena attempts. `dots` puts `{used}` before `{max}`, so 2 used of 3
 * reads 已用 2/3 次.
 */
export default {
  rechallenge: '再次挑战，剩 {left} 次',
  rechallengeTitle: '开始第 {no} 题？',
  rechallengeConfirm: '新成绩将取代 {current}，即使更差。',
  rechallengeOk: '开始题目',
  currentScore: '当前成绩',
  dots: '已用 {used}/{max} 次',
  badge: '擂台第 {no} 题',
  rules: '当天以最近完成的一题为准，即使成绩更差。',
  officialRule: '题目共 {length}。当天结束时仍未完成的，按当时的状态结束。',
  practiceRule: '这道题你已经做过，现在是练习，不计名次。',
  officialLocked: '标的和日期在当天结束后公布。',
  challenging: '待超越',
}
