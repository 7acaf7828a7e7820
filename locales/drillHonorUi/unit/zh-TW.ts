/**
 * Attaches Traditional Chinese units to amounts, with a space after {count}.
 */
export default {
  practice_streak: '{count} 天',
  finished_questions: '{count} 題',
}
