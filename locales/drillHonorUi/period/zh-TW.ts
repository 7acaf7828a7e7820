/**
 * Formats Traditional Chinese period lines, joining parts with the full-width comma.
 */
export default {
  season: '{season}，{tier}',
  quarter: '{year} 年第 {quarter} 季',
  rank: '{label}，第 {rank} 名',
  tier: '{label}，{tier}',
  shots: '{label}，{count} 次',
}
