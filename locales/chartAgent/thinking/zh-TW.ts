/**
 * Traditional Chinese texts for the thinking choice and models with fixed behavior.
 */
export default {
  label: '思考',
  onTitle: '回答前先思考，會慢一些',
  offTitle: '直接回答',
  fixedOn: '總是先思考再回答',
  fixedOff: '總是直接回答',
  fixedUnknown: '是否先思考由模型決定',
  saveFailed: '思考設定未能儲存',
}
