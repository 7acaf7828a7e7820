export default {
  historicalDate: '{date} 的這一步無法查看',
  historicalBody: '這裡只能處理最新一天的複盤。該日的大盤、持股和作戰單仍可查看。',
  globalCutoff: '資料截至',
  sourceStatus: '資料來源',
  pausedDomains: '暫不顯示',
  pausedDomainList: '板塊、新聞、觀察股',
}
