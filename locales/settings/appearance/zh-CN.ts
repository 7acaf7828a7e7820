/**
 * Labels the appearance settings and drawing conflicts in Simplified Chinese. Both confirmations
 * name the overwritten side first, then the side that survives.
 */
export default {
  title: '外观',
  theme: '主题',
  zoom: '界面缩放',
  zoomDesc: '放大或缩小文字与控件。',
  syncConflictTitle: '绘图同步冲突',
  syncConflictDescription: '这些绘图在本机和其他设备上都有改动。请选择要保留的版本。',
  syncConflictDrawing: '绘图',
  syncConflictKeepLocal: '保留本机',
  syncConflictUseRemote: '使用云端',
  syncConflictKeepLocalConfirm: '该标的的云端绘图将被本机绘图覆盖，且无法撤销。',
  syncConflictUseRemoteConfirm: '该标的的本机绘图将被云端绘图覆盖，且无法撤销。',
}
