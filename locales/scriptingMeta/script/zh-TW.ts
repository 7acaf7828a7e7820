export default {
  catalog: {
    notSaved: '腳本未能儲存，請重試。',
    originalMissing: '原腳本已不存在，請另存為新腳本。',
    writeNotStarted: '修改未能儲存，請重試。',
  },
  runner: {
    cancelled: '腳本執行已取消',
    notReady: '腳本編輯器尚未就緒，請重試。',
  },
}
