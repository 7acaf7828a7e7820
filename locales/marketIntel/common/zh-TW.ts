/**
 * Shared Traditional Chinese table wording; q1 with 2024 reads 2024 第一季, with the ordinal.
 */
export default {
  loadFailed: '載入失敗',
  reportPeriod: '報告期',
  date: '日期',
  name: '名稱',
  volume: '成交量',
  amount: '成交金額',
  buy: '買進',
  sell: '賣出',
  ratio: '占比',
  change: '變動',
  periods: {
    q1: '{year} 第一季',
    half: '{year} 半年報',
    q3: '{year} 第三季',
    full: '{year} 年報',
  },
}
