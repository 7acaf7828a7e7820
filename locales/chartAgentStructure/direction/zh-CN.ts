/**
 * Simplified Chinese direction names; unknown is kept apart from sideways.
 */
export default {
  up: '上行',
  down: '下行',
  sideways: '震荡',
  unknown: '不明',
}
