/**
 * Explains in English how each honor is earned, under the keys that the name table also uses, so a
 * key added here needs its title there too.
 */
export default {
  month_champion: "First on a month's board",
  week_champion: "First on a week's board",
  day_champion: "First on a day's board",
  month_top3: 'Among the first three of a month',
  week_top3: 'Among the first three of a week',
  season_league: 'The best league of a season',
  practice_streak: 'A finished question on each day',
  finished_questions: 'Questions played to their end',
  steady: "Gained on a day's question with hardly any drawdown",
  sharpshooter: "Every trade of a day's question gained",
  one_shot: 'A single trade earned many times what it risked',
}
