export default {
  imageUnsupported: '{name} 无法识别图片',
}
