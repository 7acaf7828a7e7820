export default {
  cloudSyncHint: '绘图已保存在本机，登录后可在所有设备间同步。',
  notSaved: '绘图未能保存，关闭页面前仍会保留在图表上。',
  notLoaded: '绘图加载失败，正在重试…',
}
