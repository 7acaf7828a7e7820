export default {
  kbDownloaded: '函数知识库已下载',
  kbDownloadFailed: '函数知识库下载失败，请重试。',
}
