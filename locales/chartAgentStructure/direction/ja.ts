/**
 * Japanese direction names; unknown is kept apart from a sideways market.
 */
export default {
  up: '上向き',
  down: '下向き',
  sideways: '横ばい',
  unknown: '不明',
}
