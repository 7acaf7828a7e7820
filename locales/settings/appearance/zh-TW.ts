/**
 * Labels the appearance settings and drawing conflicts in Traditional Chinese. Both confirmations
 * limit the overwrite to one instrument and call it irreversible.
 */
export default {
  title: '外觀',
  theme: '主題',
  zoom: '介面縮放',
  zoomDesc: '放大或縮小文字與控制項。',
  syncConflictTitle: '繪圖同步衝突',
  syncConflictDescription: '這些繪圖在本機與其他裝置上都有變更。請選擇要保留的版本。',
  syncConflictDrawing: '繪圖',
  syncConflictKeepLocal: '保留本機',
  syncConflictUseRemote: '使用雲端',
  syncConflictKeepLocalConfirm: '此標的的雲端繪圖將被本機繪圖覆蓋，且無法復原。',
  syncConflictUseRemoteConfirm: '此標的的本機繪圖將被雲端繪圖覆蓋，且無法復原。',
}
