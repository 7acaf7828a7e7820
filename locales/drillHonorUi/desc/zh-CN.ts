/**
 * Explains in Simplified Chinese how each honor is earned, keyed like the name table.
 */
export default {
  month_champion: '月榜第一名',
  week_champion: '周榜第一名',
  day_champion: '日榜第一名',
  month_top3: '月榜前三名',
  week_top3: '周榜前三名',
  season_league: '赛季最高段位',
  practice_streak: '每天完成一道题',
  finished_questions: '累计完成的题目',
  steady: '擂台盈利，且几乎没有回撤',
  sharpshooter: '擂台中每笔交易都盈利',
  one_shot: '单笔收益数倍于所冒风险',
}
