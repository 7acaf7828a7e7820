/**
 * Formats Korean period lines; rank 2 reads "2위" after the label.
 */
export default {
  season: '{season}, {tier}',
  quarter: '{year}년 {quarter}분기',
  rank: '{label}, {rank}위',
  tier: '{label}, {tier}',
  shots: '{label}, {count}회',
}
