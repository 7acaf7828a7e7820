/**
 * Names the themes in Traditional Chinese; `eye-` reads as eye care.
 */
export default {
  'classic-dark': '經典深色',
  'classic-light': '經典淺色',
  'eye-dark': '護眼深色',
  'eye-light': '護眼淺色',
}
