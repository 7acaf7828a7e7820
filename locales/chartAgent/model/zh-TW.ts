/**
 * Traditional Chinese model messages, with spaces around the inserted name.
 */
export default {
  imageUnsupported: '{name} 無法辨識圖片',
  switched: '已切換到 {name}',
}
