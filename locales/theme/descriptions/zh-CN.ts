/**
 * Describes each colour theme in Simplified Chinese, under shared ids.
 */
export default {
  'classic-dark': '黑底，对比鲜明',
  'classic-light': '白底，适合明亮环境',
  'eye-dark': '对比柔和，适合夜间久看',
  'eye-light': '纸张色调，适合日间久看',
}
