/**
 * Traditional Chinese text for adding official canvases; 《》 marks the canvas name.
 */
export default {
  lead: '官方畫布：',
  add: '＋ {name}',
  done: '加上了《{name}》',
  failed: '沒能加上《{name}》',
}
