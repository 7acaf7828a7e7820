/**
 * Labels concept, leader and flow in Simplified Chinese; 资金 makes the flow monetary.
 */
export default {
  concept: '概念',
  leader: '龙头股',
  conceptFlow: '概念资金',
}
