/**
 * Korean texts for following the WeChat account; 시세 알림 is a price alert, distinct from a WeChat
 * notification.
 */
export default {
  trigger: 'WeChat 공식 계정',
  tooltip: '팔로우하면 WeChat으로 시세 알림을 받을 수 있습니다',
  description: 'WeChat으로 QR 코드를 스캔해 팔로우하면 시세 알림이 WeChat으로 옵니다.',
  followed: '팔로우 중입니다. 시세 알림에서 WeChat 알림을 켤 수 있습니다.',
  qrAlt: '공식 계정을 팔로우하는 QR 코드',
  openLink: '새 창에서 열기',
  failed: 'QR 코드를 불러오지 못했습니다',
}
