/**
 * Attaches Korean units to amounts; 1 needs no separate form.
 */
export default {
  practice_streak: '{count}일',
  finished_questions: '{count}문제',
}
