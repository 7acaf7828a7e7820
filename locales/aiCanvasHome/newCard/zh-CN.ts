/**
 * Simplified Chinese text for creating a canvas; the labels use a full-width plus.
 */
export default {
  short: '＋ 新建',
  label: '＋ 新建画布',
  failed: '没能建好画布',
}
