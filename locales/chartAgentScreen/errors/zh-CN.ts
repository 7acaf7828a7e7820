/**
 * Simplified Chinese reasons why a stock search fails; the warming texts ask for a later retry.
 */
export default {
  invalidSpec: '无法读取选股条件',
  runFailed: '选股没有完成，请稍后重试。',
  industryUnavailable: '行业数据暂时不可用',
  conceptUnavailable: '概念数据暂时不可用',
  auctionUnavailable: '当天的竞价结果还没有公布',
  usDataWarming: '美股数据正在准备，请稍后重试。',
  hkDataWarming: '港股数据正在准备，请稍后重试。',
  replayUnavailable: '回放和训练期间不能选股',
}
