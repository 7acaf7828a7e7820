/**
 * Japanese text for creating a canvas; the labels use a full-width plus.
 */
export default {
  short: '＋ 新規',
  label: '＋ 新しいキャンバス',
  failed: 'キャンバスを作成できませんでした',
}
