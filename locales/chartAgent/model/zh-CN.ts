/**
 * Simplified Chinese model messages, with spaces around the inserted name.
 */
export default {
  imageUnsupported: '{name} 无法识别图片',
  switched: '已切换到 {name}',
}
