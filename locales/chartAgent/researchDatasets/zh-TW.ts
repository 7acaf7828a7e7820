export default {
  toolDiscover: '讀取研究資料目錄',
  toolRead: '讀取研究資料',
}
