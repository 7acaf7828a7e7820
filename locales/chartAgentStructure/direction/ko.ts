/**
 * Korean direction names; unknown is kept apart from a sideways market.
 */
export default {
  up: '상승',
  down: '하락',
  sideways: '횡보',
  unknown: '불분명',
}
