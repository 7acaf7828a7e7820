/**
 * Simplified Chinese image texts; actions say 第 {index} 张, alt just numbers.
 */
export default {
  aria: '图片',
  view: '打开第 {index} 张图片',
  alt: '图片 {index}',
  remove: '移除第 {index} 张图片',
  loading: '图片加载中…',
  uploading: '上传中…',
  failed: '未上传',
  unavailable: '图片无法显示',
}
