/**
 * Japanese upload errors; a successful upload without a URL has its own messages.
 */
export default {
  failedStatus: 'アップロードに失敗しました（{status}）',
  noImageUrl: '画像をアップロードしましたが、URLを取得できませんでした',
  noAvatarUrl: 'プロフィール画像をアップロードしましたが、URLを取得できませんでした',
}
