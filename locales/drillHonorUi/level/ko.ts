/**
 * Formats Korean level labels; n = 7 gives "7일 연속".
 */
export default {
  practice_streak: '{n}일 연속',
  finished_questions: '{n}문제 달성',
}
