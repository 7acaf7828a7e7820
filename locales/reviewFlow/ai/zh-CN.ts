/**
 * Simplified Chinese words for choosing between a step-by-step review and one on a canvas.
 */
export default {
  switch: '复盘方式',
  modeClassic: '步骤',
  modeAi: '画布',
}
