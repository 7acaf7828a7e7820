/**
 * Supplies Traditional Chinese results of saving and running scripts. changedDuringSave asks for
 * another save because the script moved on meanwhile, whereas contextChangedNotContinued reports
 * that the save stopped after the script or account changed.
 */
export default {
  catalog: {
    notSaved: '腳本未能儲存，請重試。',
    originalMissing: '原腳本已不存在，請另存為新腳本。',
    writeNotStarted: '修改未能儲存，請重試。',
  },
  runner: {
    cancelled: '腳本執行已取消',
    notReady: '腳本工作室尚未就緒，請重試。',
  },
  save: {
    savedLocal: '已儲存到本機',
    cancelled: '已取消儲存',
    stoppedWaiting: '已停止等待，儲存仍可能完成。',
    accountChanged: '帳號已切換，腳本未儲存',
    sourceChanged: '程式碼已變更，未儲存',
    contextChangedNotContinued: '腳本或帳號已變更，儲存未繼續',
    changedDuringSave: '儲存期間腳本已變更，請重新儲存。',
    unconfirmedChanged: '儲存確認前帳號已切換',
    editorClosed: '儲存完成前工作室已關閉',
    storageNotReady: '儲存空間尚未就緒，請稍後重試。',
    localFailed: '腳本未能儲存到本機',
    autoFailed: '腳本未能自動儲存',
  },
}
