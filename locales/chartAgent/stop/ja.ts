/**
 * Japanese texts for stopping an answer; after admissionUnknown or cancelFailed it may still
 * arrive.
 */
export default {
  admissionUnknown: '回答を停止できたか確認できません。このあと届く場合があります。',
  cancelFailed: '回答を停止できませんでした。このあと届く場合があります。',
  alreadyFinished: '回答はすでに完了していました',
  beforeStart: '回答が始まる前に停止しました。質問は入力欄に戻しました。',
  partialNote: '完了前に停止しました',
  marker: '停止しました',
  settling: '停止しています…',
  confirming: 'サーバーの停止確認を待っています。',
}
