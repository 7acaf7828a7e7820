/**
 * Attaches English units to amounts; the singular forms hard-code 1.
 */
export default {
  practice_streak: '{count} days',
  practice_streak_one: '1 day',
  finished_questions: '{count} questions',
  finished_questions_one: '1 question',
}
