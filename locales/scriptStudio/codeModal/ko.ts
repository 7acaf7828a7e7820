export default {
  titleAria: '스크립트 편집기',
  tabLogs: '로그',
  lineCount: '{count}줄',
  save: '저장',
  format: '정리',
  export: '내보내기',
  divider: '편집기 너비',
  tabOptimizer: '최적화',
}
