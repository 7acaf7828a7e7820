/**
 * Gives each honor its short Japanese title, keyed like the Japanese desc table.
 */
export default {
  month_champion: '月間王者',
  week_champion: '週間王者',
  day_champion: '日間王者',
  month_top3: '月間トップ3',
  week_top3: '週間トップ3',
  season_league: 'シーズンリーグ',
  practice_streak: '連続練習',
  finished_questions: '終えた問題',
  steady: '堅実',
  sharpshooter: '名射手',
  one_shot: '一撃',
}
