/**
 * Traditional Chinese dataset texts; toolDiscover speaks of reading the dataset catalog.
 */
export default {
  toolDiscover: '讀取研究資料目錄',
  toolRead: '讀取研究資料',
  notIntegrated: '資料集尚未接入',
  scopeRestricted: '資料集未開放',
}
