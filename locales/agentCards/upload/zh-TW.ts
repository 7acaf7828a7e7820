/**
 * Traditional Chinese upload refusals; used-up quota and too-frequent uploads stay separate
 * messages.
 */
export default {
  quota: '上傳額度已用完，請稍後重試。',
  unauthorized: '登入後才能上傳圖片',
  tooLarge: '圖片過大，請選擇不超過 5 MB 的圖片。',
  unsupportedType: '請選擇 JPEG、PNG、GIF 或 WebP 格式的圖片',
  rateLimited: '上傳過於頻繁，請稍後重試。',
}
