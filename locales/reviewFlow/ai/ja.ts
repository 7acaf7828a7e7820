/**
 * Japanese words for choosing between a step-by-step review and one on a canvas.
 */
export default {
  switch: '振り返りの方法',
  modeClassic: 'ステップ',
  modeAi: 'キャンバス',
}
