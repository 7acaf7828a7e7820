/**
 * Supplies Traditional Chinese messages for alert sync, community script installs and WeChat
 * sign-in. Alerts are 警示 and are counted with 則, so the count texts and the 500 limit share that
 * measure word.
 */
export default {
  cloudAlert: {
    sessionUnavailable: '登入已失效，警示未同步',
    sessionUnavailableRelogin: '請重新登入後再同步警示',
    notReady: '警示同步尚未就緒',
    syncInProgress: '同步正在進行',
    ruleUnsupported: '服務未接受這則警示。請檢查標的和條件；每個帳號最多 500 則。',
    versionConflict: '已在其他裝置上修改，現顯示該版本。',
    rejected: '服務拒絕了同步',
    requestFailed: '警示同步失敗',
    rulesUpToDate: '警示已是最新',
    rulesUpToDateWithSkipped: '{count} 則警示未被接受，其餘已是最新',
    uploadSummary: '已上傳 {accepted} 則，共 {cloud} 則',
    skippedSummary: '{count} 則未被接受',
    conflictSummary: '{count} 則衝突',
    joiner: '；',
  },
  community: {
    cloudRecordFailed: '腳本已匯入本機，但安裝紀錄未能上傳',
  },
  wechat: { loginSuccess: '微信登入成功', loginFailed: '微信登入失敗，請重試。' },
}
