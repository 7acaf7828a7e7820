/**
 * Traditional Chinese engine status lines, telling loading, not ready and unfinished apart.
 */
export default {
  engineLoading: '正在載入 {lang} 引擎。',
  engineNotReady: '{lang} 引擎尚未就緒，請稍後再執行。',
  runFailed: '腳本未執行完，請重新執行。',
}
