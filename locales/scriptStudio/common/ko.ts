export default {
  unnamed: '제목 없음',
  all: '전체',
  cancel: '취소',
  delete: '삭제',
  clearLogs: '로그 지우기',
  strategy: '전략',
  indicator: '지표',
  unnamedScript: '제목 없는 스크립트',
  unsavedScript: '저장하지 않은 스크립트',
  longOnly: '롱만',
  shortOnly: '숏만',
  longShort: '롱과 숏',
}
