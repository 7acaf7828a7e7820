/**
 * Traditional Chinese label for adding images, with no placeholder to fill.
 */
export default {
  pick: '加入圖片',
}
