/**
 * Korean texts for the thinking choice and for models with fixed behavior.
 */
export default {
  label: '생각',
  onTitle: '답하기 전에 생각합니다. 시간이 더 걸립니다',
  offTitle: '바로 답합니다',
  fixedOn: '항상 생각한 뒤 답합니다',
  fixedOff: '항상 바로 답합니다',
  fixedUnknown: '먼저 생각할지는 모델이 정합니다',
  saveFailed: '설정을 저장하지 못했습니다',
}
