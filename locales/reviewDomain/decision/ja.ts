/**
 * Japanese names for holding decisions; reduce says a part is sold, exit closes out.
 */
export default {
  hold: '継続保有',
  add: '買い増し',
  reduce: '一部売却',
  exit: '手仕舞い',
  watch: '様子見',
  unknown: '未定',
}
