/**
 * Formats English level labels; n = 7 gives "7-day streak".
 */
export default {
  practice_streak: '{n}-day streak',
  finished_questions: '{n} questions',
}
