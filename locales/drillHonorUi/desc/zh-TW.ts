/**
 * Explains in Traditional Chinese how each honor is earned, keyed like the name table.
 */
export default {
  month_champion: '月榜第一名',
  week_champion: '週榜第一名',
  day_champion: '日榜第一名',
  month_top3: '月榜前三名',
  week_top3: '週榜前三名',
  season_league: '賽季最高段位',
  practice_streak: '每天完成一道題',
  finished_questions: '累計完成的題目',
  steady: '擂台獲利，且幾乎沒有回撤',
  sharpshooter: '擂台中每筆交易都獲利',
  one_shot: '單筆收益數倍於所冒風險',
}
