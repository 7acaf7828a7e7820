/**
 * Japanese refusals for a changed target and a full alert list.
 */
export default {
  targetChanged: '回答のあとに対象が変わったため、何も変更していません。もう一度質問してください。',
  alertLimit: 'アラートの上限に達しています。先に1件削除してください。',
}
