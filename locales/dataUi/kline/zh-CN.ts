/**
 * Holds the Simplified Chinese texts for failed reads, under the English table's keys.
 */
export default {
  instrumentIdMissing: '未能识别该标的',
  sessionExpired: '登录已过期，请重新登录。',
  credentialInvalid: '行情服务未接受当前登录，请重新登录。',
  forbidden: '当前账号无权查看该行情',
  ipcChannelUnavailable: '此窗口无法读取行情，请重启程序。',
  ipcChannelFailed: '未能读取行情，请重试。',
}
