/**
 * Supplies Simplified Chinese results of saving and running scripts. Keep accountChanged, which
 * says nothing was saved, apart from unconfirmedChanged, where the account switched before the
 * save was confirmed and the outcome stays open.
 */
export default {
  catalog: {
    notSaved: '脚本未能保存，请重试。',
    originalMissing: '原脚本已不存在，请另存为新脚本。',
    writeNotStarted: '修改未能保存，请重试。',
  },
  runner: {
    cancelled: '脚本运行已取消',
    notReady: '脚本工作室尚未就绪，请重试。',
  },
  save: {
    savedLocal: '已保存到本机',
    cancelled: '已取消保存',
    stoppedWaiting: '已停止等待，保存仍可能完成。',
    accountChanged: '账号已切换，脚本未保存',
    sourceChanged: '代码已改变，未保存',
    contextChangedNotContinued: '脚本或账号已改变，保存未继续',
    changedDuringSave: '保存期间脚本已改变，请重新保存。',
    unconfirmedChanged: '保存确认前账号已切换',
    editorClosed: '保存完成前工作室已关闭',
    storageNotReady: '存储尚未就绪，请稍后重试。',
    localFailed: '脚本未能保存到本机',
    autoFailed: '脚本未能自动保存',
  },
}
