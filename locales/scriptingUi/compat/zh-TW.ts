/**
 * Gives Traditional Chinese replies for unavailable script features; code names stay in English so
 * that users can type them.
 */
export default {
  quandl: '不支援外部資料集，請改用圖表上的行情資料。',
  dividends: '暫無股利資料，可改用還原股價。',
  splits: '暫無股票分割資料，可改用還原股價。',
  earnings: '暫無財報公告資料，可改用 request.financial。',
  economic: '腳本中暫無總體經濟資料。',
  seed: '不支援自訂資料來源，請用 input 傳入數值。',
  currencyRate: '不支援匯率換算，可用 request.security 讀取貨幣對。',
  nonStandardBar: '腳本只能請求一般 K 棒，請在圖表上切換圖表類型。',
  importNotFound: '找不到這個函式庫，請檢查路徑，或把用到的函式複製進腳本。',
}
