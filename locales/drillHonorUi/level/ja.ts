/**
 * Formats Japanese level labels; the placeholder must stay spelled {n}.
 */
export default {
  practice_streak: '{n}日連続',
  finished_questions: '{n}問達成',
}
