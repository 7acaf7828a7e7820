/**
 * Japanese messages for the outcome of an Agent action. stopped and storageUnavailable state that
 * nothing changed, while unconfirmed says that the result cannot be verified, so they are not
 * interchangeable.
 */
export default {
  actionIncomplete: 'この回答の操作は実行できません。もう一度質問してください。',
  unconfirmed: 'この操作の結果を確認できません',
  needsConfirmation: 'この操作には確認が必要です',
  stopped: '操作を停止しました。変更はありません',
  storageUnavailable:
    'ブラウザーに記録を残せないため、何も変更していません。ストレージを空けてから再試行してください。',
  notApplied: '元に戻すものはありません',
  nothingToSave: '完了する処理はありません',
  accountChanged: 'アカウントが切り替わったため、操作を終了しました',
  unreadable: 'この端末にある操作の記録を読み取れません',
  settledElsewhere: '別の端末がこの操作を処理済みです',
  expired: '確認の期限を過ぎました。もう一度質問してください。',
  chartChanged: 'チャートが変わっています。元のチャートに戻るか、もう一度質問してください。',
  failed: '操作を実行できませんでした',
}
