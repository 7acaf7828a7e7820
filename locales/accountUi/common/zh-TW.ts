/**
 * Traditional Chinese texts for unsaved changes, help labels and failed requests. The hint and the
 * buttons are shared by signing out, closing and reloading. `{name}` is a placeholder.
 */
export default {
  exitGuard: {
    badge: '未儲存',
    logoutTitle: '登出前儲存？',
    logoutDescription: '即將登出，但仍有變更未儲存。',
    closeTitle: '關閉前儲存？',
    closeDescription: '視窗即將關閉，但仍有變更未儲存。',
    reloadTitle: '重新整理前儲存？',
    reloadDescription: '頁面即將重新整理，但仍有變更未儲存。',
    hint: '捨棄的變更無法復原。',
    cancel: '取消',
    discard: '捨棄變更',
    saveAndContinue: '儲存並繼續',
    saveFailed: '內容未能儲存，仍保持開啟',
  },
  indicatorTooltip: {
    helpAria: '{name} 的說明',
  },
  apiError: {
    tooManyRequests: '操作過於頻繁，請稍後重試。',
    serverError: '伺服器發生錯誤，請稍後重試。',
    networkFailed: '無法連線至伺服器，請檢查網路。',
    generic: '請求失敗',
  },
}
