/**
 * Describes each colour theme in Traditional Chinese, under shared ids.
 */
export default {
  'classic-dark': '黑底，對比鮮明',
  'classic-light': '白底，適合明亮環境',
  'eye-dark': '對比柔和，適合夜間久看',
  'eye-light': '紙張色調，適合日間久看',
}
