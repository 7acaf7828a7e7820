/**
 * Traditional Chinese messages for workspace storage and sync trouble. diskFull promises that
 * syncing resumes by itself once space is freed, while storageFull asks users to delete scripts or
 * templates.
 */
export default {
  namespaceMigrationFailed: '登入前的工作區未能完整移入帳號，資料沒有遺失。請重新整理頁面後再次登入。',
  scriptsNotSynced: '本機的 {count} 個腳本數量過多，未移入帳號。它們仍儲存在本機，登出後可檢視和匯出。',
  legacyCleanupFailed: '舊資料未能清除，工作區暫未開啟。已儲存的內容沒有變動，請重試。',
  schemaUpgradeFailed: '已儲存的工作區未能開啟，資料仍在本機。請重試，或先關閉其他 Kestrune 分頁。',
  installedScriptsNotSynced: '已安裝的腳本總體積過大，無法同步，僅儲存在本機。',
  drawingSetsNotSynced: '繪圖組合總體積過大，無法同步，僅儲存在本機。',
  storageFull: '儲存空間已滿，最新的變更未能儲存。先前儲存的內容不受影響。請刪除不再需要的腳本或範本。',
  diskFull: '資料夾所在的磁碟已滿，新的變更暫時無法儲存到帳號。已儲存的內容不受影響。釋出磁碟空間後會自動恢復同步。',
  nothingKept: '瀏覽器封鎖了本機儲存，關閉頁面後變更不會保留。如需保留，請允許本網站儲存資料。',
}
