/**
 * Formats Simplified Chinese level labels, with {n} between verb and unit.
 */
export default {
  practice_streak: '连续 {n} 天',
  finished_questions: '完成 {n} 题',
}
