/**
 * Names the themes in Japanese; the `eye-` ids read "warm".
 */
export default {
  'classic-dark': 'クラシックダーク',
  'classic-light': 'クラシックライト',
  'eye-dark': 'ウォームダーク',
  'eye-light': 'ウォームライト',
}
