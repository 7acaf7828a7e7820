/**
 * Traditional Chinese reasons why a stock search fails; the warming texts ask for a later retry.
 */
export default {
  invalidSpec: '無法讀取選股條件',
  runFailed: '選股沒有完成，請稍後重試。',
  industryUnavailable: '產業資料暫時無法使用',
  conceptUnavailable: '概念資料暫時無法使用',
  auctionUnavailable: '當天的競價結果還沒有公布',
  usDataWarming: '美股資料正在準備，請稍後重試。',
  hkDataWarming: '港股資料正在準備，請稍後重試。',
  replayUnavailable: '回放與訓練期間不能選股',
}
