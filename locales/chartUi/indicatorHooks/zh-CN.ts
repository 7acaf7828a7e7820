/**
 * Simplified Chinese messages for bar loading and drawing sets; historyLoadError says dragging
 * back again retries.
 */
export default {
  renderFailed: 'K 线未能绘制',
  historyLoadError: '更早的 K 线未能加载。再次向前拖动即可重试。',
  historyLoadFailed: '更早的 K 线加载失败',
  historyIncomplete: '更早的 K 线尚未就绪。请稍后重试。',
  historyNoPage: '暂时没有更早的 K 线',
  historyNoCursor: '未找到更多 K 线',
  replaceDrawingSet: '替换绘图组合',
  appendDrawingSet: '追加绘图组合',
}
