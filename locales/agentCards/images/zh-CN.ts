/**
 * Simplified Chinese label for adding images, with no placeholder to fill.
 */
export default {
  pick: '添加图片',
}
