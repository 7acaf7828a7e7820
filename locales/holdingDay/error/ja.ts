/**
 * Japanese messages for screenshots that cannot be read and days that cannot be saved. `ofShot`
 * and `ofSegment` put a place before another message, given as `{error}`: `{index}` 2 in `ofShot`
 * starts with 2枚目.
 */
export default {
  badInput: '中国A株の保有一覧が見つかりません。証券会社の保有銘柄ページを撮ってください。',
  unavailable: 'この端末ではスクリーンショットを読み取れません。手入力で追加してください。',
  rateLimited: '画像が多すぎます。しばらくしてから再試行してください。',
  inProgress: 'この画像は読み取り中です',
  conflict: 'この日の記録は別の端末で変更されました。最新の内容を表示しています。',
  ledgerCleared: '台帳が消去されたため、この画像は追加されませんでした',
  tooBig: '画像が大きすぎます。切り取ってから再試行してください。',
  badType: 'JPEG、PNG、WebP画像のみ読み取れます',
  readFailed: 'この画像を開けませんでした',
  failed: 'サービスが応答しません。しばらくしてから再試行してください。',
  confirmInput: 'この記録にはまだ不足があります',
  confirmFailed:
    'この日の記録を保存できませんでした。読み取った内容は残っています。しばらくしてから再試行してください。',
  ofShot: '{index}枚目：{error}',
  ofSegment: '画像の{index}番目の部分：{error}',
}
