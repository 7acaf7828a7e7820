/**
 * Traditional Chinese drawing notices; {symbol} opens both the conflict and the size message.
 */
export default {
  chooseVersion: '去選擇',
  cloudSyncHint: '繪圖已儲存在本機，登入後可在所有裝置間同步。',
  conflict: '{symbol} 的繪圖也在其他裝置上修改過。兩個版本都已保留，請在設定中選擇。',
  tooLarge: '{symbol} 的繪圖過大，無法同步，仍儲存在本機。刪除部分繪圖後會恢復同步。',
  notSaved: '繪圖未能儲存，關閉頁面前仍會保留在圖表上。',
  notLoaded: '繪圖載入失敗，正在重試…',
}
