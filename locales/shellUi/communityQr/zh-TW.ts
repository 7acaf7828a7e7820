/**
 * Traditional Chinese texts for the group's QR card, which writes "QR 碼" for the code.
 */
export default {
  title: '加入交流群',
  subtitle: '與其他使用者交流使用心得。',
  imageAlt: '交流群 QR 碼',
  cardLabel: '官方交流群',
  cardHint: '掃描加入',
}
