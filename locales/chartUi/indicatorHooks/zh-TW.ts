/**
 * Traditional Chinese messages for bar loading and drawing sets; historyLoadError says dragging
 * back again retries.
 */
export default {
  renderFailed: 'K 棒未能繪製',
  historyLoadError: '更早的 K 棒未能載入。再次向前拖曳即可重試。',
  historyLoadFailed: '更早的 K 棒載入失敗',
  historyIncomplete: '更早的 K 棒尚未就緒。請稍後重試。',
  historyNoPage: '暫時沒有更早的 K 棒',
  historyNoCursor: '找不到更多 K 棒',
  replaceDrawingSet: '取代繪圖組合',
  appendDrawingSet: '加入繪圖組合',
}
