/**
 * Attaches Japanese units to amounts; 1 needs no separate form.
 */
export default {
  practice_streak: '{count}日',
  finished_questions: '{count}問',
}
