/**
 * Simplified Chinese texts for following the account, calling alerts 预警 and messages 通知.
 */
export default {
  trigger: '微信公众号',
  tooltip: '关注后可在微信中接收预警',
  description: '用微信扫码关注，预警就会发到微信。',
  followed: '已关注。可在预警中开启微信通知。',
  qrAlt: '关注公众号的二维码',
  openLink: '在新窗口中打开',
  failed: '二维码加载失败',
}
