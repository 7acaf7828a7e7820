/**
 * Traditional Chinese text for a failed notification load, using 載入 for loading.
 */
export default {
  loadFailed: '通知載入失敗',
}
