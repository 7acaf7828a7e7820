/**
 * Traditional Chinese image refusal and upload messages; uploadFailedWith is the variant that
 * carries a {reason}.
 */
export default {
  modelUnsupported: '所選模型無法讀取圖片',
  tooMany: '每個問題最多可附 {max} 張圖片',
  badType: '請選擇 JPEG、PNG、GIF 或 WebP 圖片',
  badSize: '圖片為空或超過 {mb} MB',
  uploadFailed: '圖片未能上傳，請移除後重新加入。',
  uploadFailedWith: '圖片未能上傳：{reason}',
  notPrivate: '圖片無法保持私密',
}
