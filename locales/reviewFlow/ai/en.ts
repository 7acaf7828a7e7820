/**
 * English words for choosing between a step-by-step review and one on a canvas.
 */
export default {
  switch: 'Kind of review',
  modeClassic: 'Steps',
  modeAi: 'Canvas',
}
