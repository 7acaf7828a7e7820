/**
 * Traditional Chinese direction names; unknown is kept apart from sideways.
 */
export default {
  up: '上行',
  down: '下行',
  sideways: '震盪',
  unknown: '不明',
}
