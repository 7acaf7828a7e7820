/**
 * Korean words for choosing between a step-by-step review and one on a canvas.
 */
export default {
  switch: '복기 방식',
  modeClassic: '단계',
  modeAi: '캔버스',
}
