/**
 * Formats Traditional Chinese level labels, with {n} between verb and unit.
 */
export default {
  practice_streak: '連續 {n} 天',
  finished_questions: '完成 {n} 題',
}
