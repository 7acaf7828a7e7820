/**
 * Explains in Japanese how each honor is earned; steady and sharpshooter name the arena, not a
 * day's question.
 */
export default {
  month_champion: '月間ランキング1位',
  week_champion: '週間ランキング1位',
  day_champion: '日間ランキング1位',
  month_top3: '月間ランキング3位以内',
  week_top3: '週間ランキング3位以内',
  season_league: 'シーズンで最高のリーグ',
  practice_streak: '毎日1問を終える',
  finished_questions: '最後まで終えた問題の数',
  steady: 'アリーナでほぼ下落なしに利益',
  sharpshooter: 'アリーナの取引がすべて利益',
  one_shot: '1回の取引でリスクの何倍もの利益',
}
