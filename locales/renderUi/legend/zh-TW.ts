/**
 * Labels concept, leader and flow in Traditional Chinese; 資金 makes the flow monetary.
 */
export default {
  concept: '概念',
  leader: '龍頭股',
  conceptFlow: '概念資金',
}
