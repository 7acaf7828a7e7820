/**
 * Japanese image refusal and upload messages. notPrivate ends in ためです, so it reads as a reason
 * inside uploadFailedWith.
 */
export default {
  modelUnsupported: '選択中のモデルは画像を読み取れません',
  tooMany: '1つの質問に添付できる画像は{max}枚までです',
  badType: 'JPEG、PNG、GIF、WebPの画像を選んでください',
  badSize: '画像が空か、{mb}MBを超えています',
  uploadFailed: '画像をアップロードできませんでした。削除してもう一度追加してください。',
  uploadFailedWith: '画像をアップロードできませんでした：{reason}',
  notPrivate: '非公開にできないためです',
}
