/**
 * Traditional Chinese side panel text; several questions share one result page.
 */
export default {
  locked: '畫布正在執行，完成後可以修改。',
  hint: '選擇一塊來修改',
  title: '{name} · {hint}',
  source: '股票來源',
  filterLast: '後面沒有回答的區塊，結果只有股票列表。',
  composed: '幾個提問會寫在同一頁裡。',
}
