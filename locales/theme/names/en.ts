/**
 * Names the themes in English; the `eye-` ids read "Warm".
 */
export default {
  'classic-dark': 'Classic dark',
  'classic-light': 'Classic light',
  'eye-dark': 'Warm dark',
  'eye-light': 'Warm light',
}
