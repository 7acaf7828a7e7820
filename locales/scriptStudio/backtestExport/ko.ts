export default {
  kbDownloaded: '함수 레퍼런스를 다운로드했습니다',
  kbDownloadFailed: '함수 레퍼런스를 다운로드하지 못했습니다. 다시 시도하세요.',
}
