/**
 * Short Simplified Chinese badges on a stock; the fail texts say that a figure exceeds its limit.
 */
export default {
  moneyflow: '主力{sign}{amount}',
  resonanceVotes: '{long} 多 {short} 空',
  resonanceVotesTip: '指标投票：{long} 多，{short} 空，{neutral} 中性',
  limitUp: '涨停',
  dragon: '龙虎榜',
  fail: {
    pe: '市盈率超限',
    pb: '市净率超限',
    turnoverRate: '换手率超限',
    volumeRatio: '量比超限',
  },
}
