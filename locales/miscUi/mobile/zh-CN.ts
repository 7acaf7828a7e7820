export default {
  pullToRefresh: '下拉刷新',
  releaseToRefresh: '松开刷新',
  refreshFailed: '刷新失败：{message}',
}
