/**
 * Short Korean badges on a stock; the neutral votes appear in the tip alone, and {sign} comes
 * directly before {amount}.
 */
export default {
  moneyflow: '주력자금 {sign}{amount}',
  resonanceVotes: '매수 {long} 매도 {short}',
  resonanceVotesTip: '지표 투표: 매수 {long}, 매도 {short}, 중립 {neutral}',
  limitUp: '상한가',
  dragon: '용호방',
  fail: {
    pe: 'PER 높음',
    pb: 'PBR 높음',
    turnoverRate: '회전율 높음',
    volumeRatio: '거래량 비율 높음',
  },
}
