/**
 * Korean messages for opening and running scripts; replaceConfirm warns in two sentences that
 * opening the script replaces unsaved text.
 */
export default {
  loginFirst: '먼저 로그인하세요',
  cancelled: '중지했습니다',
  accountChanged: '계정이 변경되었습니다',
  editorBusy: '스튜디오에서 다른 스크립트를 실행 중입니다',
  replaceConfirm: '편집기에 저장하지 않은 내용이 있습니다. 이 스크립트를 열면 대체됩니다.',
  replaceConfirmButton: '대체',
  keptOriginal: '편집기 내용을 유지했습니다',
  editorChanged: '편집기에 저장하지 않은 변경이 있습니다',
  mainChartOnly: '스튜디오는 메인 차트에서만 실행됩니다',
}
