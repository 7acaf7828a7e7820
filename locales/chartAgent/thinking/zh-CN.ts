/**
 * Simplified Chinese texts for the thinking choice and models with fixed behavior.
 */
export default {
  label: '思考',
  onTitle: '回答前先思考，会慢一些',
  offTitle: '直接回答',
  fixedOn: '总是先思考再回答',
  fixedOff: '总是直接回答',
  fixedUnknown: '是否先思考由模型决定',
  saveFailed: '思考设置未能保存',
}
