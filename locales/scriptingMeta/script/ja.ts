/**
 * Supplies Japanese wording for how saving and running a script can end, grouped under catalog,
 * runner and save. The save texts separate causes that call for different reactions:
 * stoppedWaiting says the save may still complete, so it must not read as a failure.
 */
export default {
  catalog: {
    notSaved: 'スクリプトを保存できませんでした。再試行してください。',
    originalMissing: '元のスクリプトがありません。新しいスクリプトとして保存してください。',
    writeNotStarted: '変更を保存できませんでした。再試行してください。',
  },
  runner: {
    cancelled: 'スクリプトの実行をキャンセルしました',
    notReady: 'スクリプトスタジオは準備中です。再試行してください。',
  },
  save: {
    savedLocal: 'この端末に保存しました',
    cancelled: '保存をキャンセルしました',
    stoppedWaiting: '待機をやめました。保存は完了する場合があります。',
    accountChanged: 'アカウントが変わったため保存しませんでした',
    sourceChanged: 'コードが変わったため保存しませんでした',
    contextChangedNotContinued: 'スクリプトまたはアカウントが変わったため保存を中止しました',
    changedDuringSave: '保存中にスクリプトが変わりました。もう一度保存してください。',
    unconfirmedChanged: '保存の確認前にアカウントが変わりました',
    editorClosed: '保存の完了前にスタジオを閉じました',
    storageNotReady: '保存先の準備ができていません。しばらくしてから再試行してください。',
    localFailed: 'この端末に保存できませんでした',
    autoFailed: '自動保存できませんでした',
  },
}
