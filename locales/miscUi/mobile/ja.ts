export default {
  pullToRefresh: '引っ張って更新',
  releaseToRefresh: '離して更新',
  refreshFailed: '更新できませんでした：{message}',
}
