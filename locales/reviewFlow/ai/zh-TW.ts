/**
 * Traditional Chinese words for choosing between a step-by-step review and one on a canvas.
 */
export default {
  switch: '複盤方式',
  modeClassic: '步驟',
  modeAi: '畫布',
}
