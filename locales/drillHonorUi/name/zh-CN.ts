/**
 * Gives each honor its short Simplified Chinese title, keyed like the desc table.
 */
export default {
  month_champion: '月冠军',
  week_champion: '周冠军',
  day_champion: '日冠军',
  month_top3: '月榜前三',
  week_top3: '周榜前三',
  season_league: '赛季段位',
  practice_streak: '连续练习',
  finished_questions: '完成题目',
  steady: '稳健',
  sharpshooter: '神射手',
  one_shot: '一击制胜',
}
