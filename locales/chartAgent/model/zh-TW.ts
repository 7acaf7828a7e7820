export default {
  imageUnsupported: '{name} 無法辨識圖片',
}
