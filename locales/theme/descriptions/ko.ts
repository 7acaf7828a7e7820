/**
 * Describes each colour theme in Korean, under the shared ids.
 */
export default {
  'classic-dark': '검은 배경, 선명한 대비',
  'classic-light': '밝은 곳에 맞는 흰 배경',
  'eye-dark': '야간에 오래 보기 좋은 부드러운 대비',
  'eye-light': '낮에 오래 보기 좋은 종이 색조',
}
