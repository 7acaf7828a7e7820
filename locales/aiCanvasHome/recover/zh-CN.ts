/**
 * Simplified Chinese text for adding official canvases; 《》 marks the canvas name.
 */
export default {
  lead: '官方画布：',
  add: '＋ {name}',
  done: '加上了《{name}》',
  failed: '没能加上《{name}》',
}
