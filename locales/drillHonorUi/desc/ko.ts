/**
 * Explains in Korean how each honor is earned; its keys must stay aligned with the Korean name
 * table.
 */
export default {
  month_champion: '월간 랭킹 1위',
  week_champion: '주간 랭킹 1위',
  day_champion: '일간 랭킹 1위',
  month_top3: '월간 랭킹 3위 이내',
  week_top3: '주간 랭킹 3위 이내',
  season_league: '시즌 최고 리그',
  practice_streak: '매일 한 문제 끝내기',
  finished_questions: '끝까지 푼 문제 수',
  steady: '아레나에서 낙폭 거의 없이 수익',
  sharpshooter: '아레나의 모든 거래에서 수익',
  one_shot: '한 번의 거래로 위험의 몇 배 수익',
}
