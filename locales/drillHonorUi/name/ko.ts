/**
 * Gives each honor its short Korean title, keyed like the Korean desc table.
 */
export default {
  month_champion: '월간 챔피언',
  week_champion: '주간 챔피언',
  day_champion: '일간 챔피언',
  month_top3: '월간 톱 3',
  week_top3: '주간 톱 3',
  season_league: '시즌 리그',
  practice_streak: '연속 연습',
  finished_questions: '끝낸 문제',
  steady: '안정',
  sharpshooter: '명사수',
  one_shot: '한 방',
}
