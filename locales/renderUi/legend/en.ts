/**
 * Labels a stock's concept, its leader and concept money flow in English.
 */
export default {
  concept: 'Concept',
  leader: 'Leader',
  conceptFlow: 'Concept flow',
}
