/**
 * Korean text for the script card, from check badges to save and chart outcomes. The two kept-text
 * messages differ because one of them also says that nothing was saved.
 */
export default {
  kind: {
    strategy: '전략',
    indicator: '지표',
  },
  badge: {
    compiled: '확인됨',
    synthetic: '모의 봉으로 확인',
    checkFailed: '오류 있음',
    unvalidated: '확인 안 됨',
  },
  lines: '{count}행',
  copyCode: '코드 복사',
  copied: '복사했습니다',
  openEditor: '스튜디오에서 열기',
  fix: '고치기',
  savedLocal: '내 스크립트에 저장했습니다',
  keptOriginalSave: '편집기 내용을 그대로 두고 저장하지 않았습니다',
  keptOriginalImport: '편집기 내용을 그대로 두었습니다',
  outcomeTarget: '{symbol}: {status}',
  applied: '차트에 표시됨',
  notConfirmed: '차트에 표시되지 않음',
}
