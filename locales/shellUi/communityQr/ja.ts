/**
 * Japanese texts inviting users to a group by QR code, including the image's alternative text.
 */
export default {
  title: 'コミュニティに参加',
  subtitle: 'ほかのユーザーと使い方を共有できます。',
  imageAlt: 'グループのQRコード',
  cardLabel: '公式グループ',
  cardHint: 'スキャンして参加',
}
