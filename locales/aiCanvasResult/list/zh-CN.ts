/**
 * Simplified Chinese stock list texts; the counts carry the measure word 只, rows 行.
 */
export default {
  title: '票的列表',
  symbol: '票',
  held: '持仓',
  more: '再看 {n} 只',
  moreRows: '再看 {n} 行',
  partial: '只列了前 {listed} 只（共 {total} 只）',
  showAll: '看 {n} 只票',
  hideAll: '收起',
  empty: '没有票',
  openAria: '在主图打开 {name}',
}
