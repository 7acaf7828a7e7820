/**
 * Traditional Chinese text for creating a canvas; the labels use a full-width plus.
 */
export default {
  short: '＋ 新增',
  label: '＋ 新增畫布',
  failed: '沒能建好畫布',
}
