/**
 * Names the themes in Korean; the `eye-` ids read "warm".
 */
export default {
  'classic-dark': '클래식 다크',
  'classic-light': '클래식 라이트',
  'eye-dark': '웜 다크',
  'eye-light': '웜 라이트',
}
