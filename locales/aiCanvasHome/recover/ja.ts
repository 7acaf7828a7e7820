/**
 * Japanese text for adding official canvases; the lead introduces the names.
 */
export default {
  lead: '公式キャンバス：',
  add: '＋ {name}',
  done: '「{name}」を追加しました',
  failed: '「{name}」を追加できませんでした',
}
