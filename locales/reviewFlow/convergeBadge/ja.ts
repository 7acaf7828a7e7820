/**
 * Short Japanese badges on a stock; the neutral votes appear in the tip alone, and {sign} comes
 * directly before {amount}.
 */
export default {
  moneyflow: '大口資金{sign}{amount}',
  resonanceVotes: '買い{long} 売り{short}',
  resonanceVotesTip: 'インジケーターの投票：買い{long}、売り{short}、中立{neutral}',
  limitUp: 'ストップ高',
  dragon: '龍虎榜',
  fail: {
    pe: 'PERが高い',
    pb: 'PBRが高い',
    turnoverRate: '回転率が高い',
    volumeRatio: '出来高倍率が高い',
  },
}
