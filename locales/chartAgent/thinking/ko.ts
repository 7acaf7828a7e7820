export default {
  label: '생각',
  onTitle: '답하기 전에 생각합니다. 시간이 더 걸립니다',
  offTitle: '바로 답합니다',
  saveFailed: '설정을 저장하지 못했습니다',
}
