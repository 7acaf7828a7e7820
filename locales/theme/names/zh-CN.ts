/**
 * Names the themes in Simplified Chinese; `eye-` reads as eye care.
 */
export default {
  'classic-dark': '经典深色',
  'classic-light': '经典浅色',
  'eye-dark': '护眼深色',
  'eye-light': '护眼浅色',
}
