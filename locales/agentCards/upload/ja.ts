/**
 * Japanese reasons for a refused image upload; 5MB and the formats are literal text.
 */
export default {
  quota: 'アップロードの上限に達しました。しばらくしてから再試行してください。',
  unauthorized: '画像をアップロードするにはログインしてください',
  tooLarge: '画像が大きすぎます。5MB以下の画像を選んでください。',
  unsupportedType: 'JPEG、PNG、GIF、WebPの画像を選んでください',
  rateLimited: 'アップロードが続いています。しばらくしてから再試行してください。',
}
