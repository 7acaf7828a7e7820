/**
 * Traditional Chinese texts for following the account, where alerts are called 警示.
 */
export default {
  trigger: '微信公眾號',
  tooltip: '關注後可在微信中接收警示',
  description: '用微信掃碼關注，警示就會傳到微信。',
  followed: '已關注。可在警示中開啟微信通知。',
  qrAlt: '關注公眾號的 QR 碼',
  openLink: '在新視窗中開啟',
  failed: 'QR 碼載入失敗',
}
