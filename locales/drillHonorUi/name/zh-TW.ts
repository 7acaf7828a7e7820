/**
 * Gives each honor its short Traditional Chinese title, keyed like the desc table.
 */
export default {
  month_champion: '月冠軍',
  week_champion: '週冠軍',
  day_champion: '日冠軍',
  month_top3: '月榜前三',
  week_top3: '週榜前三',
  season_league: '賽季段位',
  practice_streak: '連續練習',
  finished_questions: '完成題目',
  steady: '穩健',
  sharpshooter: '神射手',
  one_shot: '一擊制勝',
}
