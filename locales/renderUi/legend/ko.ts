/**
 * Labels concept, leader and flow in Korean, rendering concept as theme.
 */
export default {
  concept: '테마',
  leader: '대장주',
  conceptFlow: '테마 자금',
}
