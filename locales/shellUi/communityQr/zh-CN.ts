/**
 * Simplified Chinese texts for the group's QR card; imageAlt replaces the picture when it can't be
 * seen.
 */
export default {
  title: '加入交流群',
  subtitle: '与其他用户交流使用心得。',
  imageAlt: '交流群二维码',
  cardLabel: '官方交流群',
  cardHint: '扫码加入',
}
