/**
 * Holds the Traditional Chinese texts for failed reads, under the English table's keys.
 */
export default {
  instrumentIdMissing: '無法辨識此標的',
  sessionExpired: '登入已過期，請重新登入。',
  credentialInvalid: '行情服務未接受目前的登入，請重新登入。',
  forbidden: '目前帳號無權查看此行情',
  ipcChannelUnavailable: '此視窗無法讀取行情，請重新啟動程式。',
  ipcChannelFailed: '未能讀取行情，請重試。',
}
