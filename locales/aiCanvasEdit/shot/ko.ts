/**
 * Korean text for the empty state, before stocks have been chosen.
 */
export default {
  empty: '아직 고른 종목이 없습니다',
}
