/**
 * Korean sector tags; limit counts a streak, so 3 reads "3연속 상한가".
 */
export default {
  tag: {
    limit: '{count}연속 상한가',
    limitUp: '상한가',
    sealStrong: '매수잔량 두터움',
    divergence: '중간에 풀림',
    flowStrong: '자금 유입 강함',
    outflow: '자금 유출',
  },
}
