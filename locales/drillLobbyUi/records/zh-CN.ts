/**
 * Simplified Chinese title and hint for somebody's own training records.
 */
export default {
  title: '我的记录',
  hint: '题目、统计和荣誉',
}
