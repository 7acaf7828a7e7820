/**
 * Gives each honor its short English title, while the desc table holds the matching condition
 * under the same key.
 */
export default {
  month_champion: 'Month champion',
  week_champion: 'Week champion',
  day_champion: 'Day champion',
  month_top3: 'Month top 3',
  week_top3: 'Week top 3',
  season_league: 'Season league',
  practice_streak: 'Practice streak',
  finished_questions: 'Finished questions',
  steady: 'Steady',
  sharpshooter: 'Sharpshooter',
  one_shot: 'One shot',
}
