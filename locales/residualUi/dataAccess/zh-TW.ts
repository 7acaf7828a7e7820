export default {
  noTimeframeData: '此標的目前無可用{timeframe}資料',
  primaryCovered: '主鏈路已涵蓋此週期，請檢查目前市場資料來源狀態',
  timeframeUnsupported: '目前品種不支援此週期',
  noData: '此標的目前無可用資料',
  primaryOpened: '主鏈路已開通，請檢查目前市場資料來源狀態',
  unsupportedLink: '此品種暫不支援目前資料鏈路',
}
