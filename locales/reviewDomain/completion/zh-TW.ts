/**
 * Traditional Chinese hints and evidence for five steps; stocks are counted with 檔 and news items
 * with 則.
 */
export default {
  stepHint: {
    market: '完成檢查清單',
    sector: '從板塊中觀察至少 1 檔',
    dragon: '從龍虎榜中觀察至少 1 檔',
    news: '至少處理 1 則新聞',
    stock: '至少收斂保留 1 檔，建議目標 5~10 檔',
  },
  evidence: {
    marketChecked: '檢查清單已完成',
    sectorWatch: '板塊觀察 {count} 檔',
    dragonWatch: '龍虎榜觀察 {count} 檔',
    newsHandled: '已處理新聞 {count} 則',
    stockConverged: '收斂保留 {count} 檔',
  },
}
