export default {
  label: '思考',
  onTitle: '回答前先思考，会慢一些',
  offTitle: '直接回答',
  saveFailed: '思考设置未能保存',
}
