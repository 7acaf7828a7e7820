export default {
  title: '스크립트 저장',
  basedOnTemplate: "'{name}' 스크립트를 내 스크립트로 저장합니다.",
  customHint: '내 스크립트에 추가됩니다.',
  scriptName: '이름',
  namePlaceholder: '스크립트 이름',
}
