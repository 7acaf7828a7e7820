/**
 * Simplified Chinese drawing notices; conflict and tooLarge need {symbol}, the others take no
 * value.
 */
export default {
  chooseVersion: '去选择',
  cloudSyncHint: '绘图已保存在本机，登录后可在所有设备间同步。',
  conflict: '{symbol} 的绘图也在其他设备上修改过。两个版本都已保留，请在设置中选择。',
  tooLarge: '{symbol} 的绘图过大，无法同步，仍保存在本机。删除部分绘图后会恢复同步。',
  notSaved: '绘图未能保存，关闭页面前仍会保留在图表上。',
  notLoaded: '绘图加载失败，正在重试…',
}
