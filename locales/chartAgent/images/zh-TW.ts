/**
 * Traditional Chinese image texts, covering actions, loading, upload and failure states.
 */
export default {
  aria: '圖片',
  view: '開啟第 {index} 張圖片',
  alt: '圖片 {index}',
  remove: '移除第 {index} 張圖片',
  loading: '圖片載入中…',
  uploading: '上傳中…',
  failed: '未上傳',
  unavailable: '圖片無法顯示',
}
