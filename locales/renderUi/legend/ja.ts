/**
 * Labels concept, leader and flow in Japanese, rendering concept as theme.
 */
export default {
  concept: 'テーマ',
  leader: '主導株',
  conceptFlow: 'テーマ資金',
}
