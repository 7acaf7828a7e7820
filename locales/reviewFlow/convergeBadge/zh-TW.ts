/**
 * Short Traditional Chinese badges on a stock; the fail texts say that a figure exceeds its limit.
 */
export default {
  moneyflow: '主力{sign}{amount}',
  resonanceVotes: '{long} 多 {short} 空',
  resonanceVotesTip: '指標投票：{long} 多，{short} 空，{neutral} 中性',
  limitUp: '漲停',
  dragon: '龍虎榜',
  fail: {
    pe: '本益比超限',
    pb: '股價淨值比超限',
    turnoverRate: '週轉率超限',
    volumeRatio: '量比超限',
  },
}
