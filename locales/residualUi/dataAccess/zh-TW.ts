export default {
  noTimeframeData: '此標的暫無「{timeframe}」週期的 K 棒，請切換週期。',
  primaryCovered: '已涵蓋此市場，但此標的暫無資料',
  timeframeUnsupported: '此標的不支援這個週期，請切換週期。',
  noData: '暫無行情資料',
  primaryOpened: '此市場已開通，但其中找不到此標的。請檢查代碼。',
  unsupportedLink: '暫無資料來源提供此標的的行情',
}
