/**
 * Japanese texts for the thinking choice and for models with fixed behavior.
 */
export default {
  label: '思考',
  onTitle: '考えてから回答します（時間がかかります）',
  offTitle: 'すぐに回答します',
  fixedOn: '常に考えてから回答します',
  fixedOff: '常にすぐ回答します',
  fixedUnknown: '先に考えるかどうかはモデルが決めます',
  saveFailed: '設定を保存できませんでした',
}
