/**
 * Describes each colour theme in Japanese, under the shared ids.
 */
export default {
  'classic-dark': '黒地で高コントラスト',
  'classic-light': '明るい部屋に合う白地',
  'eye-dark': '夜の長時間利用に合う柔らかな配色',
  'eye-light': '日中の長時間利用に合う紙の色調',
}
