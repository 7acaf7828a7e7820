/**
 * Simplified Chinese upload refusals; used-up quota and too-frequent uploads stay separate
 * messages.
 */
export default {
  quota: '上传额度已用完，请稍后重试。',
  unauthorized: '登录后才能上传图片',
  tooLarge: '图片过大，请选择不超过 5 MB 的图片。',
  unsupportedType: '请选择 JPEG、PNG、GIF 或 WebP 格式的图片',
  rateLimited: '上传过于频繁，请稍后重试。',
}
