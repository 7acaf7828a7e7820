export default {
  label: '思考',
  onTitle: '考えてから回答します（時間がかかります）',
  offTitle: 'すぐに回答します',
  saveFailed: '設定を保存できませんでした',
}
