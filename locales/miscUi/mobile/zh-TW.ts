export default {
  pullToRefresh: '下拉重新整理',
  releaseToRefresh: '放開重新整理',
  refreshFailed: '重新整理失敗：{message}',
}
