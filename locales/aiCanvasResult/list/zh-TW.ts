/**
 * Traditional Chinese stock list texts; stocks are counted with 檔, rows with 筆.
 */
export default {
  title: '股票列表',
  symbol: '股票',
  held: '持股',
  more: '再看 {n} 檔',
  moreRows: '再看 {n} 筆',
  partial: '只列了前 {listed} 檔（共 {total} 檔）',
  showAll: '看 {n} 檔',
  hideAll: '收起',
  empty: '沒有股票',
  openAria: '在主圖開啟 {name}',
}
