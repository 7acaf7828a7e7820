/**
 * Simplified Chinese image refusal and upload messages; badSize covers both empty and oversized
 * images.
 */
export default {
  modelUnsupported: '所选模型无法读取图片',
  tooMany: '每个问题最多可附 {max} 张图片',
  badType: '请选择 JPEG、PNG、GIF 或 WebP 图片',
  badSize: '图片为空或超过 {mb} MB',
  uploadFailed: '图片未能上传，请移除后重新添加。',
  uploadFailedWith: '图片未能上传：{reason}',
  notPrivate: '图片无法保持私密',
}
