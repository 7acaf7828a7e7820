/**
 * Japanese texts for following the WeChat account; the followed text points to switching WeChat on
 * in the alerts.
 */
export default {
  trigger: 'WeChat公式アカウント',
  tooltip: 'フォローするとWeChatでアラートを受け取れます',
  description: 'WeChatでQRコードを読み取ってフォローすると、アラートがWeChatに届きます。',
  followed: 'フォローしています。アラートでWeChat通知をオンにできます。',
  qrAlt: '公式アカウントをフォローするQRコード',
  openLink: '新しいウィンドウで開く',
  failed: 'QRコードを読み込めませんでした',
}
