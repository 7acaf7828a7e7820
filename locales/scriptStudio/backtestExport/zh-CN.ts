export default {
  kbDownloaded: '函数知识库已下载',
  kbDownloadFailed: '函数知识库下载失败，请重试。',
  runOptions: '运行选项',
  capitalSettings: '回测设置',
  openCapitalSettings: '打开回测设置',
  outputSubtitle: '运行与保存记录',
  wfValidate: '开始验证',
  wfRunning: '验证中… {progress}%',
}
