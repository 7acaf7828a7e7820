export default {
  kbDownloaded: '함수 레퍼런스를 다운로드했습니다',
  kbDownloadFailed: '함수 레퍼런스를 다운로드하지 못했습니다. 다시 시도하세요.',
  runOptions: '실행 옵션',
  capitalSettings: '백테스트 설정',
  openCapitalSettings: '백테스트 설정 열기',
  outputSubtitle: '실행과 저장 기록',
  wfValidate: '검증 시작',
  wfRunning: '검증 중… {progress}%',
}
